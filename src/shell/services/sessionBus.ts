/*
 * Keeps one connection to the session bus, makes calls over it and hands out its signals.
 * `_connect` creates a `Link`; when that link fails or ends, its `lose` drops it, rejects what
 * waits on it and plans the next attempt. Listeners and signal subscriptions live outside the
 * link, in sets that are run through again at each new connection. `onSignal` builds on
 * `whenConnected`, and `watchName` builds on both. Calls need a link: without one they fail at
 * once, and while it is opening they wait.
 */
import {
	Message,
	type MessageBus,
	MessageType,
	interface as service,
	sessionBus,
} from "@jellybrick/dbus-next";
import type { Remover } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";

export interface BusCall {
	destination: string;
	path: string;
	interface: string;
	member: string;
	signature?: string;
	body?: unknown[];
	timeoutMs?: number;
}
export interface SignalMatch {
	sender?: string;
	path?: string;
	interface: string;
	member: string;
}

const BUS = {
	destination: "org.freedesktop.DBus",
	path: "/org/freedesktop/DBus",
	interface: "org.freedesktop.DBus",
};
const CONNECT_LIMIT_MS = 5000;
/**
 * Indexed by the failures in a row: the first waits 1000 ms, the fifth 60,000 ms. From the sixth
 * on the index is past the end and the last entry is used.
 */
const RETRY_MS = [1000, 2000, 5000, 15_000, 60_000];

/** An exported object. The library's own fields hide what `configureMembers` put on the prototype. */
export class BusInterface extends service.Interface {
	constructor(name: string) {
		super(name);
		for (const key of ["$properties", "$methods", "$signals"] as const) {
			if (this[key] === undefined) delete this[key];
		}
	}
}

/**
 * An address given outright wins. Otherwise a runtime folder of `/run/user/1000` gives
 * `unix:path=/run/user/1000/bus`; with neither, the result is null and no connection is tried.
 */
export function sessionBusAddress(env: NodeJS.ProcessEnv): string | null {
	if (env.DBUS_SESSION_BUS_ADDRESS) return env.DBUS_SESSION_BUS_ADDRESS;
	return env.XDG_RUNTIME_DIR ? `unix:path=${env.XDG_RUNTIME_DIR}/bus` : null;
}

interface Link {
	bus: MessageBus;
	/** Resolves once messages can be sent. */
	opened: Promise<void>;
	isOpen: boolean;
	ended: AbortController;
}

/** The user's D-Bus. It may be absent, and come and go: what was subscribed to holds for every later connection. */
export class SessionBus {
	private link: Link | null = null;
	private retry: NodeJS.Timeout | null = null;
	private failures = 0;
	private readonly onOpen = new Set<(bus: MessageBus) => void>();
	private readonly onLost = new Set<() => void>();
	/**
	 * Each subscription is an object of its own, so the same listener can be added twice and
	 * removed separately.
	 */
	private readonly subscriptions = new Set<{
		match: SignalMatch;
		listener: (body: unknown[], path: string) => void;
	}>();

	constructor(
		readonly address: string | null,
		private readonly log: Log,
	) {}

	/** Completes when the first attempt has succeeded or failed. */
	async connect(): Promise<void> {
		if (!this.link) this._connect();
		await this.link?.opened.catch(() => {}); // no bus: everything here answers "not available"
	}

	/**
	 * The link is cleared before it is aborted and disconnected. `lose` then sees that it isn't
	 * the current one, so the "end" that follows neither starts a retry nor calls the `lost`
	 * listeners.
	 */
	close(): void {
		if (this.retry) clearTimeout(this.retry);
		const link = this.link;
		this.link = null;
		link?.ended.abort(new Error("The session bus was closed"));
		link?.bus.disconnect();
	}

	async call({ timeoutMs = 10_000, ...call }: BusCall): Promise<unknown[]> {
		if (!this.link) throw new Error("There is no session bus");
		// Taken from the link once, so that a call stays with the connection it began on, even if
		// another replaces it during the wait.
		const { bus, opened, ended } = this.link;
		await opened;
		// The time starts after the connection is open; opening has its own limit in `_connect`.
		// The loss of the connection also ends the wait, since no reply can come after that.
		const limit = AbortSignal.any([ended.signal, AbortSignal.timeout(timeoutMs)]);
		const givenUp = new Promise<never>((_resolve, reject) => {
			limit.addEventListener("abort", () =>
				reject(new Error(`${call.member}: ${errorMessage(limit.reason)}`)),
			);
		});
		const reply = await Promise.race([bus.call(new Message(call)), givenUp]);
		return reply?.body ?? [];
	}

	/** Runs now if the bus is there, and after every later connection. */
	whenConnected(listener: (bus: MessageBus) => void, lost?: () => void): Remover {
		this.onOpen.add(listener);
		if (lost) this.onLost.add(lost);
		if (this.link?.isOpen) listener(this.link.bus);
		return () => {
			this.onOpen.delete(listener);
			if (lost) this.onLost.delete(lost);
		};
	}

	onSignal(match: SignalMatch, listener: (body: unknown[], path: string) => void): Remover {
		const subscription = { match, listener };
		this.subscriptions.add(subscription);
		const forgetRule = this.whenConnected(() => this._changeMatch("AddMatch", match));
		// The second use of a remover stops at `delete`, so that one subscription doesn't send
		// `RemoveMatch` twice. Without an open connection there is no rule to take back.
		return () => {
			if (!this.subscriptions.delete(subscription)) return;
			forgetRule();
			if (this.link?.isOpen) this._changeMatch("RemoveMatch", match);
		};
	}

	/** Tells whether a service runs: once at first, then at every change. Without a bus none does. */
	watchName(name: string, listener: (isThere: boolean) => void): Remover {
		let last: boolean | null = null;
		// Counts the signals so that an overtaken answer can be recognised. If the question leaves
		// at 0 and a signal makes it 1, the answer is dropped, because the signal is newer.
		let changes = 0;
		const report = (isThere: boolean) => {
			if (isThere === last) return;
			last = isThere;
			listener(isThere);
		};
		const { destination: sender, path, interface: iface } = BUS;
		// The order matters: the signal's rule is requested before the question is asked, so that
		// no change falls between the two. The set of listeners keeps this order for later
		// connections.
		const removers = [
			this.onSignal({ sender, path, interface: iface, member: "NameOwnerChanged" }, ([changed, , owner]) => {
				if (changed !== name) return;
				changes++;
				report(false); // a new owner knows nothing of what the old one was told
				if (owner) report(true);
			}),
			this.whenConnected(
				() => {
					const before = changes; // the answer may be older than what comes with it
					const asked = this.call({ ...BUS, member: "NameHasOwner", signature: "s", body: [name] });
					inBackground(
						this.log,
						`Looking for ${name}`,
						asked.then(([isThere]) => before === changes && report(isThere === true)),
					);
				},
				() => report(false),
			),
		];
		return () => {
			for (const remove of removers) remove();
		};
	}

	private _changeMatch(member: "AddMatch" | "RemoveMatch", match: SignalMatch): void {
		// For a match with interface `a.b` and member `C` this gives
		// `type='signal',interface='a.b',member='C'`.
		const rule = Object.entries({ type: "signal", ...match }).map(([key, value]) => `${key}='${value}'`);
		inBackground(this.log, member, this.call({ ...BUS, member, signature: "s", body: [rule.join(",")] }));
	}

	private _connect(): void {
		if (!this.address) return;
		const bus = sessionBus({ busAddress: this.address });
		// The library reports failures and the end of a connection only in places that it doesn't declare.
		const undeclared = bus as unknown as Undeclared;
		const connection = undeclared._connection;
		const ended = new AbortController();
		const opened = new Promise<void>((resolve, reject) => {
			bus.once("connect", resolve);
			ended.signal.addEventListener("abort", () => reject(ended.signal.reason));
		});
		// Without a handler of its own, a failed attempt that nobody awaits would be an unhandled
		// rejection.
		opened.catch(() => {}); // each caller awaits it as well
		const link: Link = { bus, opened, isOpen: false, ended };
		this.link = link;
		const limit = setTimeout(() => lose(new Error("The session bus doesn't answer")), CONNECT_LIMIT_MS);
		// The time limit, "end" and "error" can all report the same failure. The first one clears
		// `this.link`, and the others return at the check, so that a failure counts once and plans
		// one retry.
		const lose = (error: unknown) => {
			clearTimeout(limit);
			if (this.link !== link) return;
			this.link = null;
			ended.abort(error);
			// Who was never told of this connection isn't told of its loss. The link is already
			// null here, so a listener that makes a call gets an error at once.
			if (link.isOpen) for (const listener of this.onLost) listener();
			this.log.debug("The session bus is gone", errorMessage(error), "desktop");
			this.retry = setTimeout(() => this._connect(), RETRY_MS[this.failures++] ?? RETRY_MS.at(-1));
			// A waiting retry alone doesn't keep the process running.
			this.retry.unref();
		};
		connection.on("end", () => lose(new Error("The session bus has ended")));
		undeclared.on("error", (error) => {
			// Before the connection is open, an error means that the attempt failed. Later it ends
			// the link only if the stream is destroyed; otherwise one message is lost and the
			// connection stays.
			if (!link.isOpen || connection.stream?.destroyed) lose(error);
			else this.log.warn("A message of the session bus could not be read", errorMessage(error), "desktop");
		});
		bus.on("message", (message) => {
			if (message.type === MessageType.SIGNAL) this._deliver(message);
		});
		bus.once("connect", () => {
			clearTimeout(limit);
			if (this.link !== link) return;
			// Set before the listeners run, so that a `whenConnected` or a remover used inside one
			// of them already finds the bus open.
			link.isOpen = true;
			this.failures = 0;
			for (const listener of this.onOpen) listener(bus);
		});
	}

	/**
	 * All subscriptions share the connection, so each message is compared with each of them. A
	 * match without a path takes the signal from any object.
	 */
	private _deliver(message: Message): void {
		for (const { match, listener } of this.subscriptions) {
			if (match.member !== message.member || match.interface !== message.interface) continue;
			if (match.path && match.path !== message.path) continue;
			inBackground(this.log, match.member, () => listener(message.body, message.path));
		}
	}
}

interface Undeclared {
	on(event: "error", listener: (error: unknown) => void): void;
	_connection: { stream?: { destroyed: boolean }; on(event: "end", listener: () => void): void };
}
