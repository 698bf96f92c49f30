import { createHash } from "node:crypto";
import type { calendar } from "#bridge/contract/calendar.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";

/** The address book. The store has logged what failed. */
export const contactsHandlers = ({ databaseManager }: { databaseManager: DatabaseManager }) =>
	({
		searchContacts: (query) => {
			try {
				return { success: true, contacts: databaseManager.searchContacts(query) };
			} catch {
				return { success: false, contacts: [] };
			}
		},
		upsertContact: (contact) => {
			try {
				return databaseManager.upsertContacts([contact]);
			} catch {
				return { success: false };
			}
		},
		/** The form in which picture services know an address. */
		getMD5Hash: (text) => createHash("md5").update(text.trim().toLowerCase()).digest("hex"),
	}) satisfies Partial<HandlersOf<typeof calendar>>;
