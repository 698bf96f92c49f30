import { mkdirSync, readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import type { SecretCrypto } from "#helpers/app/configuration/secretCrypto.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { CalendarSecrets, CalendarTokenStore } from "./accounts.ts";

/** By the account's address. */
type TokenMap = Map<string, CalendarSecrets>;

/** The secrets of all connected calendar accounts, in one encrypted file that lives as long as it holds any. */
export function createGoogleCalendarTokenStore(
	dataPath: string,
	secrets: Pick<SecretCrypto, "isAvailable" | "encrypt" | "decrypt">,
	log: Pick<Log, "error"> = debugLogger,
): CalendarTokenStore {
	const folder = join(dataPath, "secure-keys", "google-calendar");
	const file = join(folder, "tokens.enc");
	const report = (message: string, error: unknown) =>
		log.error(message, { code: errorCode(error), error: errorMessage(error) }, "gcal");

	/** Null: there is a file, and it can't be opened. */
	const read = (): TokenMap | null => {
		try {
			const map: unknown = JSON.parse(secrets.decrypt(readFileSync(file)).value);
			return new Map(Object.entries(map as Record<string, CalendarSecrets>));
		} catch (error) {
			if (errorCode(error) === "ENOENT") return new Map();
			report("Failed to open calendar tokens — user must reconnect", error);
			return null;
		}
	};

	const write = (map: TokenMap, { isUnreadable = false } = {}) => {
		try {
			mkdirSync(folder, { recursive: true, mode: 0o700 });
			// The other accounts' secrets are only there, and a keychain that fails now may open it again.
			if (isUnreadable) renameSync(file, join(folder, `tokens-${Date.now()}.enc`));
			replaceFile(file, secrets.encrypt(JSON.stringify(Object.fromEntries(map))));
			return { success: true };
		} catch (error) {
			report("Failed to persist calendar tokens", error);
			return { success: false, code: "WRITE_FAILED" };
		}
	};

	const remove = (path: string) => {
		try {
			rmSync(path, { recursive: true, force: true });
			return { success: true };
		} catch (error) {
			report("Failed to delete calendar token store", error);
			return { success: false, code: "DELETE_FAILED" };
		}
	};

	return {
		readTokens: (email) => read()?.get(email) ?? null,

		/** What is missing or empty doesn't erase what is held. */
		writeTokens: (email, given) => {
			if (!email) return { success: false, code: "NO_EMAIL" };
			if (!secrets.isAvailable()) return { success: false, code: "NO_SECURE_STORAGE" };
			const map = read();
			const [access, refresh] = [given.access_token?.trim(), given.refresh_token?.trim()];
			const entry = {
				...map?.get(email),
				...(access && { access_token: access }),
				...(refresh && { refresh_token: refresh }),
			};
			if (Object.keys(entry).length === 0) return { success: false, code: "NO_TOKENS" };
			return write(new Map(map).set(email, entry), { isUnreadable: !map });
		},

		/** Without any account the file goes unread, so that a locked keyring keeps nothing. */
		keepTokensOf: (emails) => {
			if (emails.length === 0) return remove(folder);
			const map = read();
			if (!map) return { success: false, code: "UNREADABLE" };
			const kept = new Map([...map].filter(([email]) => emails.includes(email)));
			if (kept.size === map.size) return { success: true };
			return kept.size === 0 ? remove(file) : write(kept);
		},

		removeAll: () => remove(folder),
	};
}
