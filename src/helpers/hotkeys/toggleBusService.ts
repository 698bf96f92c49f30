/*
 * Lets a desktop's key binding reach this program: the binding runs dbus-send, which calls a
 * method on the session bus, and that method runs the callback of its slot. The command text and
 * the exported object take their method names from one table, so they can't disagree. Callbacks
 * may be set before or after `init`.
 */
import type { KeptSlot } from "#config/hotkeys.ts";
import { BusInterface, SessionBus, sessionBusAddress } from "#shell/services/sessionBus.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";

const NAME = "com.orvasi.App";
const PATH = "/com/orvasi/App";
/**
 * The type admits only methods that ToggleObject adds itself, so a misspelt or inherited name
 * doesn't compile.
 */
const METHODS: Record<KeptSlot, Exclude<keyof ToggleObject, keyof BusInterface>> = {
	dictation: "Toggle",
	agent: "ToggleAgent",
	meeting: "ToggleMeeting",
	record: "ToggleRecord",
};

/** What a desktop runs when the key of a slot is pressed. */
export const toggleCommand = (slot: KeptSlot): string =>
	`dbus-send --session --type=method_call --dest=${NAME} ${PATH} ${NAME}.${METHODS[slot]}`;

class ToggleObject extends BusInterface {
	constructor(private readonly onPress: (slot: KeptSlot) => void) {
		super(NAME);
	}
	Toggle(): void {
		this.onPress("dictation");
	}
	ToggleAgent(): void {
		this.onPress("agent");
	}
	ToggleMeeting(): void {
		this.onPress("meeting");
	}
	ToggleRecord(): void {
		this.onPress("record");
	}
}
const noArguments = { inSignature: "", outSignature: "" };
ToggleObject.configureMembers({
	methods: Object.fromEntries(Object.values(METHODS).map((name) => [name, noArguments])),
});

/** The way back from a desktop's own key bindings: each calls a method of this object on the session bus. */
export class ToggleBusService {
	private readonly bus: SessionBus;
	private readonly callbacks = new Map<KeptSlot, () => void>();

	constructor(
		env: NodeJS.ProcessEnv,
		private readonly log: Log,
	) {
		this.bus = new SessionBus(sessionBusAddress(env), log);
	}

	/** False without a session bus. */
	async init(): Promise<boolean> {
		// The callback is looked up at each press, so one that is set later counts, and a slot
		// without one does nothing.
		const object = new ToggleObject((slot) => this.callbacks.get(slot)?.());
		// The object is exported before the name is requested, so that whoever finds the name
		// finds its methods too. `init` doesn't wait for the name, and can answer true before it
		// is granted.
		this.bus.whenConnected((bus) => {
			bus.export(PATH, object);
			inBackground(this.log, "Taking the name on the session bus", bus.requestName(NAME, 0));
		});
		try {
			await this.bus.connect();
			await this.bus.call({
				destination: "org.freedesktop.DBus",
				path: "/org/freedesktop/DBus",
				interface: "org.freedesktop.DBus.Peer",
				member: "Ping",
			});
			return true;
		} catch (error) {
			this.log.warn("Hotkeys have no session bus", errorMessage(error), "hotkey");
			this.close();
			return false;
		}
	}

	setCallback(slot: KeptSlot, callback: () => void): void {
		this.callbacks.set(slot, callback);
	}
	close(): void {
		this.bus.close();
	}
}
