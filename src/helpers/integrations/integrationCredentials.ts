/*
 * Stores the credentials of integrations on disk, encrypted, in one file named after the slug.
 * Writing checks the credentials, the storage and the slug, then encrypts and replaces the file;
 * reading goes the same way back and gives null on failure. Writing and removing report failure as
 * a code and don't throw. Files are the only state, so a new instance on the same folder finds
 * what an earlier one wrote.
 */
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import type { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { assertValidIntegrationSlug, isValidIntegrationSlug } from "#utils/integrations/integrationSlug.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";

type Answer = { success: true } | { success: false; code: string };
const refuse = (code: string): Answer => ({ success: false, code });
const ENDING = ".enc";

/**
 * One encrypted file for each integration. The environment, where typed keys are, would hand these secrets on to every
 * engine that the application starts.
 */
export class IntegrationCredentials {
	private readonly folder: string;

	constructor(
		dataPath: string,
		private readonly secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
		private readonly log: Pick<Log, "error"> = debugLogger,
	) {
		this.folder = join(dataPath, "secure-keys", "integrations");
	}

	isSecureStorageAvailable(): boolean {
		try {
			// May itself throw, which counts as not available, so `set` then refuses to write.
			return this.secrets.isAvailable();
		} catch {
			return false; // it can't even be asked
		}
	}

	/** Null also when it can't be opened any more: then the user connects again. */
	get(slug: string): object | null {
		let blob: Buffer;
		try {
			blob = readFileSync(this._fileOf(slug));
		} catch (error) {
			const code = errorCode(error);
			// Errors of the file system carry a code, while the one for an invalid slug doesn't.
			// That tells the two apart. A missing file is the normal case of an integration that
			// isn't connected, and isn't logged.
			if (!code) this._report("Rejected integration slug", { error: errorMessage(error) });
			else if (code !== "ENOENT") this._report("Failed to read integration credential", { slug, code });
			return null;
		}
		try {
			return JSON.parse(this.secrets.decrypt(blob).value) as object;
		} catch (error) {
			// The message of a `SyntaxError` can quote the text that was parsed, which here is the
			// decrypted secret, so it must not reach the log.
			const about = { slug, error: error instanceof SyntaxError ? "not JSON" : errorMessage(error) };
			this._report("Failed to decrypt integration credential — user must reconnect", about);
			return null;
		}
	}

	/** Without secure storage nothing is kept: what a service issued may hold for years. */
	async set(slug: string, credentials: object): Promise<Answer> {
		// `typeof` says "object" for null and for arrays too, so both are excluded separately.
		if (!credentials || typeof credentials !== "object" || Array.isArray(credentials))
			return refuse("INVALID_CREDENTIALS");
		if (!this.isSecureStorageAvailable()) return refuse("NO_SECURE_STORAGE");
		if (!isValidIntegrationSlug(slug)) return refuse("INVALID_SLUG");
		try {
			mkdirSync(this.folder, { recursive: true, mode: 0o700 });
			// Nothing is awaited in this method, so two calls for the same slug run one after the
			// other and the later value stays.
			replaceFile(this._fileOf(slug), this.secrets.encrypt(JSON.stringify(credentials)));
			return { success: true };
		} catch (error) {
			this._report("Failed to persist integration credential", { slug, error: errorMessage(error) });
			return refuse("WRITE_FAILED");
		}
	}

	async remove(slug: string): Promise<Answer> {
		if (!isValidIntegrationSlug(slug)) return refuse("INVALID_SLUG");
		try {
			// With `force` a missing file is no error, so removing twice succeeds. No keychain is
			// needed, and credentials that can't be decrypted any more can still be removed.
			await rm(this._fileOf(slug), { force: true });
			return { success: true };
		} catch (error) {
			this._report("Failed to delete integration credential", { slug, code: errorCode(error) });
			return refuse("DELETE_FAILED");
		}
	}

	/** Asks no keychain. */
	listConnectedSlugs(): string[] {
		try {
			const names = readdirSync(this.folder).filter((name) => name.endsWith(ENDING));
			// Cuts off the ending: "slack.enc" gives "slack".
			return names.map((name) => name.slice(0, -ENDING.length));
		} catch {
			return []; // nothing was ever connected
		}
	}

	private _fileOf(slug: string): string {
		// Each path is made here, so a slug such as "../x" throws before it can lead out of the
		// folder.
		return join(this.folder, assertValidIntegrationSlug(slug) + ENDING);
	}
	private _report(message: string, about: object): void {
		this.log.error(message, about, "integrations");
	}
}
