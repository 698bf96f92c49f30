import { existsSync, readFileSync, rmSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { isTokenLive, readTokenClaims } from "#utils/account/authTokenLiveness.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { replaceFile } from "./replaceFile.ts";
import type { SecretCrypto } from "./secretCrypto.ts";

/**
 * The access token of the signed-in account, handed over by the control panel at each change.
 * Without a way to encrypt it, it lives in memory and ends with the run.
 */
export class TokenStore {
	private readonly file: string;
	/** Undefined: the file hasn't been read yet, or the keyring was closed when it was. */
	private token: string | null | undefined;

	constructor(
		dataPath: string,
		private readonly secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
		private readonly log: Pick<Log, "error"> = debugLogger,
	) {
		this.file = join(dataPath, "auth-token.bin");
	}

	get(): string | null {
		if (this.token === undefined) this.token = this.read();
		return this.token ?? null;
	}

	/** The new token holds at once: what is on the disk may belong to another account. */
	set(token: string): void {
		this.token = token;
		if (!this.secrets.isAvailable() || !this.write(token)) this.removeFile();
	}

	clear(): void {
		this.token = null;
		this.removeFile();
	}

	getUserId(tokenOverride?: string | null): string | null {
		const { sub, userId, id } = readTokenClaims(tokenOverride || this.get()) ?? {};
		const found = sub || userId || id;
		return typeof found === "string" ? found : null;
	}

	isSignedIn(): boolean {
		return isTokenLive(this.get());
	}

	private read(): string | null | undefined {
		try {
			if (!existsSync(this.file)) return null;
			const { value, needsReencrypt } = this.secrets.decrypt(readFileSync(this.file));
			if (needsReencrypt && this.secrets.isAvailable()) this.write(value);
			return value || null;
		} catch (error) {
			if (!this.secrets.isAvailable()) return undefined; // the user may open the keyring at any moment
			this.log.error("tokenStore.get failed", errorMessage(error));
			return null;
		}
	}

	private write(token: string): boolean {
		try {
			replaceFile(this.file, this.secrets.encrypt(token));
			return true;
		} catch (error) {
			this.log.error("tokenStore.set failed", errorMessage(error));
			return false;
		}
	}

	/** A file that can't be deleted is emptied, so that nobody is signed in again by the next start. */
	private removeFile(): void {
		try {
			rmSync(this.file, { force: true });
		} catch (error) {
			this.log.error("tokenStore.clear failed", errorMessage(error));
			try {
				truncateSync(this.file);
			} catch (truncateError) {
				this.log.error("tokenStore.clear failed", errorMessage(truncateError));
			}
		}
	}
}
