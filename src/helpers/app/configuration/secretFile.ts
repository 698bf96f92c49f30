import { existsSync, readFileSync, rmSync, truncateSync } from "node:fs";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { replaceFile } from "./replaceFile.ts";
import type { SecretCrypto } from "./secretCrypto.ts";

/** Something that a service has issued. Without a way to encrypt it, it lives in memory and ends with the run. */
export class SecretFile {
	/** Undefined: the file hasn't been read yet, or the keyring was closed when it was. */
	private text: string | null | undefined;

	constructor(
		private readonly file: string,
		private readonly secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
		private readonly log: Pick<Log, "error"> = debugLogger,
	) {}

	get(): string | null {
		if (this.text === undefined) this.text = this._read();
		return this.text ?? null;
	}

	/** The new text holds at once: what is on the disk may belong to another account. */
	set(text: string): void {
		this.text = text;
		if (!this.secrets.isAvailable() || !this._write(text)) this._removeFile();
	}

	clear(): void {
		this.text = null;
		this._removeFile();
	}

	private _read(): string | null | undefined {
		try {
			if (!existsSync(this.file)) return null;
			const { value, needsReencrypt } = this.secrets.decrypt(readFileSync(this.file));
			if (needsReencrypt && this.secrets.isAvailable()) this._write(value);
			return value || null;
		} catch (error) {
			if (!this.secrets.isAvailable()) return undefined; // the user may open the keyring at any moment
			this._complain("read", error);
			return null;
		}
	}

	private _write(text: string): boolean {
		try {
			replaceFile(this.file, this.secrets.encrypt(text));
			return true;
		} catch (error) {
			this._complain("written", error);
			return false;
		}
	}

	/** A file that can't be deleted is emptied, so that nobody is signed in again by the next start. */
	private _removeFile(): void {
		try {
			rmSync(this.file, { force: true });
		} catch (error) {
			this._complain("removed", error);
			try {
				truncateSync(this.file);
			} catch (truncateError) {
				this._complain("emptied", truncateError);
			}
		}
	}

	private _complain(what: string, error: unknown): void {
		this.log.error(`${this.file} can't be ${what}`, errorMessage(error));
	}
}
