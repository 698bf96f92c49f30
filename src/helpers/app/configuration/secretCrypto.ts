import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellKeychain } from "#types/shell.ts";
import { configurationValue, type Environment } from "#utils/app/releaseChannel.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { replaceFile } from "./replaceFile.ts";

const ACCOUNT = "secrets-master-key";
const BACKUP_FILE = "master-key-backup.enc";
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;
const SCOPE = "secretCrypto";

type Storage = { mode: "keychain"; masterKey: Buffer } | { mode: "safeStorage" } | { mode: "unavailable" };
export type SecretStorageMode = Storage["mode"];

/**
 * Turns secrets into bytes that can lie on the disk, and back. The master key is kept in the system's keychain,
 * with a backup under the system's string encryption. Nothing touches the keychain before the first use.
 */
export class SecretCrypto {
	private storage: Storage | null = null;
	private lastFault = "";
	private readonly folder: string;

	constructor(
		private readonly keychain: ShellKeychain,
		dataPath: string,
		private readonly env: Environment = process.env,
		private readonly log: Log = debugLogger,
	) {
		this.folder = join(dataPath, "secure-keys");
	}

	getMode(): SecretStorageMode {
		return this._decide().mode;
	}
	isAvailable(): boolean {
		return this.getMode() !== "unavailable";
	}

	encrypt(plaintext: string): Uint8Array {
		const storage = this._decide();
		if (storage.mode === "unavailable") throw new Error("no encryption backend available");
		if (storage.mode === "safeStorage") return this.keychain.encryptText(plaintext);
		const iv = randomBytes(IV_BYTES);
		const cipher = createCipheriv("aes-256-gcm", storage.masterKey, iv);
		const text = Buffer.concat([cipher.update(plaintext, "utf8"), cipher.final()]);
		return Buffer.concat([iv, cipher.getAuthTag(), text]);
	}

	/** Also reads what earlier forms of storage wrote; the caller then writes its file again. */
	decrypt(blob: Uint8Array): { value: string; needsReencrypt: boolean } {
		const storage = this._decide();
		if (storage.mode === "keychain") {
			const value = decryptWith(storage.masterKey, blob);
			if (value !== null) return { value, needsReencrypt: false };
		}
		const value = this._decryptText(blob);
		if (value !== null) return { value, needsReencrypt: storage.mode === "keychain" };
		if (isPlainSecret(blob)) return { value: Buffer.from(blob).toString("utf8"), needsReencrypt: true };
		throw new Error("decryption failed: no backend available");
	}

	/** Without any storage it looks again each time: the user may unlock the keychain at any moment. */
	private _decide(): Storage {
		if (this.storage) return this.storage;
		const storage = this._openKeychain() ?? this._recoverFromBackup() ?? this._withoutMasterKey();
		if (storage.mode !== "unavailable") this.storage = storage;
		return storage;
	}

	/** Only a true "no entry" makes a new key: one made because the keychain was locked would replace the real one. */
	private _openKeychain(): Storage | null {
		try {
			const service = this._service();
			const stored = this.keychain.get(service, ACCOUNT);
			if (stored !== null) return { mode: "keychain", masterKey: parseKey(stored) };
			const backup = this._readBackup();
			const masterKey = backup ?? randomBytes(KEY_BYTES);
			this.keychain.set(service, ACCOUNT, masterKey.toString("base64"));
			if (backup) this.log.info("restored master key to the keychain from its backup", undefined, SCOPE);
			else this._writeBackup(masterKey);
			return { mode: "keychain", masterKey };
		} catch (error) {
			const details = { error: errorMessage(error), platform: process.platform };
			if (details.error !== this.lastFault)
				this.log.warn("OS keychain unavailable — falling back to safeStorage", details, SCOPE);
			this.lastFault = details.error;
			return null;
		}
	}

	private _recoverFromBackup(): Storage | null {
		const masterKey = this._readBackup();
		if (!masterKey) return null;
		this.log.info("recovered master key from safeStorage backup", undefined, SCOPE);
		return { mode: "keychain", masterKey };
	}

	private _withoutMasterKey(): Storage {
		return { mode: this.keychain.canEncrypt() ? "safeStorage" : "unavailable" };
	}

	/** Each channel has its own entry, so that a development build never uses the key of the installed one. */
	private _service(): string {
		const channel = configurationValue(this.env, "CORVALEN_CHANNEL").trim().toLowerCase() || "production";
		return channel === "production" ? "Corvalen" : `Corvalen-${channel}`;
	}

	private _readBackup(): Buffer | null {
		try {
			const text = this._decryptText(readFileSync(join(this.folder, BACKUP_FILE)));
			return text === null ? null : parseKey(text);
		} catch {
			return null; // missing, unreadable or damaged; a new one is written beside it
		}
	}

	private _writeBackup(masterKey: Buffer): void {
		if (!this.keychain.canEncrypt()) return;
		const file = join(this.folder, BACKUP_FILE);
		try {
			mkdirSync(this.folder, { recursive: true });
			// It can't be read here and now, but may still open what was encrypted with it.
			if (existsSync(file)) renameSync(file, join(this.folder, `master-key-backup-${Date.now()}.enc`));
			replaceFile(file, this.keychain.encryptText(masterKey.toString("base64")));
		} catch (error) {
			this.log.warn("failed to save master key backup", { error: errorMessage(error) }, SCOPE);
		}
	}

	private _decryptText(blob: Uint8Array): string | null {
		if (!this.keychain.canEncrypt()) return null;
		try {
			return this.keychain.decryptText(blob);
		} catch {
			return null; // another kind of blob
		}
	}
}

function parseKey(text: string): Buffer {
	const key = Buffer.from(text, "base64");
	if (key.length !== KEY_BYTES) throw new Error("stored key length invalid");
	return key;
}

/** 12 bytes IV, 16 bytes tag, then the ciphertext. Null: made with another key, damaged, or no such blob. */
function decryptWith(masterKey: Buffer, blob: Uint8Array): string | null {
	if (blob.length <= IV_BYTES + TAG_BYTES) return null;
	try {
		const decipher = createDecipheriv("aes-256-gcm", masterKey, blob.subarray(0, IV_BYTES));
		decipher.setAuthTag(blob.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
		const text = decipher.update(blob.subarray(IV_BYTES + TAG_BYTES));
		return Buffer.concat([text, decipher.final()]).toString("utf8");
	} catch {
		return null;
	}
}

/** Keys and tokens are printable ASCII; encrypted bytes practically never are. */
function isPlainSecret(blob: Uint8Array): boolean {
	const isText = (byte: number) => (byte >= 0x20 && byte <= 0x7e) || [0x09, 0x0a, 0x0d].includes(byte);
	return blob.length > 0 && blob.length <= 8192 && blob.every(isText);
}
