import { createRequire } from "node:module";
import { Variant } from "@jellybrick/dbus-next";
import type { ShellKeychain } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { SessionBus } from "./sessionBus.ts";

const SECRETS = "org.freedesktop.secrets";
const SERVICE = {
	destination: SECRETS,
	path: "/org/freedesktop/secrets",
	interface: "org.freedesktop.Secret.Service",
};
const COLLECTION = "org.freedesktop.Secret.Collection";
const PROMPT = "org.freedesktop.Secret.Prompt";
const PROPERTIES = "org.freedesktop.DBus.Properties";
const NOTHING = "/"; // how the service names "no such object" and "no prompt needed"

/** Null: secrets can be read. Else why not, for people. */
type Obstacle = string | null;

export interface Keychain extends ShellKeychain {
	/**
	 * Opens the keyring; await it before the first `get`. Where the system has to ask the user for a password, nobody
	 * waits for it: the keyring is locked until then.
	 */
	prepare(): Promise<void>;
}

/**
 * `get` has to answer at once, and the library says "no entry" also for a keyring that isn't there and stops the
 * whole process while a locked one asks for its password. So the state of the keyring is known beforehand.
 */
export function createKeychain(deps: { platform: string; bus: SessionBus; log: Log }): Keychain {
	const keyring = deps.platform === "linux" ? new Keyring(deps.bus, deps.log) : null;
	const entry = (service: string, account: string) => {
		if (keyring?.obstacle) throw new Error(keyring.obstacle);
		// The library would otherwise start a bus of its own where the system's is only found by its place.
		if (deps.bus.address) process.env.DBUS_SESSION_BUS_ADDRESS ??= deps.bus.address;
		const { Entry } = createRequire(import.meta.url)("@napi-rs/keyring") as typeof import("@napi-rs/keyring");
		// Without the store's name the library falls back to one that forgets everything at the next start.
		return new Entry(service, account, { linux: { store: "secret-service" } });
	};
	const noEncryption = () => {
		throw new Error("This system has no string encryption");
	};
	return {
		prepare: async () => keyring?.prepare(),
		get: (service, account) => entry(service, account).getPassword(),
		set: (service, account, password) => entry(service, account).setPassword(password),
		remove: (service, account) => {
			entry(service, account).deletePassword();
		},
		canEncrypt: () => false,
		encryptText: noEncryption,
		decryptText: noEncryption,
	};
}

class Keyring {
	obstacle: Obstacle = "The keychain has not been opened yet";

	constructor(
		private readonly bus: SessionBus,
		private readonly log: Log,
	) {}

	async prepare(): Promise<void> {
		const lookAgain = () => inBackground(this.log, "Looking at the keychain", this._look());
		const changed = { sender: SECRETS, interface: SERVICE.interface };
		for (const member of ["CollectionCreated", "CollectionChanged", "CollectionDeleted"]) {
			this.bus.onSignal({ ...changed, member }, lookAgain);
		}
		this.bus.onSignal({ sender: SECRETS, interface: PROMPT, member: "Completed" }, lookAgain);
		const collection = await this._look();
		if (collection && this.obstacle) await this._unlock(collection);
		this.bus.whenConnected(lookAgain); // asking starts the service where it can be started
		this.bus.watchName(SECRETS, (isThere) => {
			if (isThere) lookAgain();
			else this.obstacle = "No keychain service is running";
		});
	}

	/** Answers the collection that new secrets go to. */
	private async _look(): Promise<string | null> {
		try {
			const [collection] = await this.bus.call({
				...SERVICE,
				member: "ReadAlias",
				signature: "s",
				body: ["default"],
			});
			if (typeof collection !== "string" || collection === NOTHING) {
				this.obstacle = "The keychain has not been set up on this system";
				return null;
			}
			const [isLocked] = await this.bus.call({
				destination: SECRETS,
				path: collection,
				interface: PROPERTIES,
				member: "Get",
				signature: "ss",
				body: [COLLECTION, "Locked"],
			});
			this.obstacle =
				isLocked instanceof Variant && isLocked.value === false ? null : "The keychain is locked";
			return collection;
		} catch (error) {
			this.obstacle = `The keychain can't be reached: ${errorMessage(error)}`;
			return null;
		}
	}

	/** Many keyrings open without a question. */
	private async _unlock(collection: string): Promise<void> {
		try {
			const unlock = { ...SERVICE, member: "Unlock", signature: "ao", body: [[collection]] };
			const [, path] = await this.bus.call(unlock);
			if (typeof path === "string" && path !== NOTHING) this._askUser(path);
		} catch (error) {
			this.log.warn("The keychain stays locked", errorMessage(error), "desktop");
		}
		await this._look();
	}

	private _askUser(path: string): void {
		const prompt = { destination: SECRETS, path, interface: PROMPT };
		const asked = this.bus.call({ ...prompt, member: "Prompt", signature: "s", body: [""] });
		inBackground(this.log, "Asking for the keychain's password", asked);
	}
}
