import type { Database } from "better-sqlite3";

/** For each connection that writes into the store. */
export function prepareWriting(db: Database): void {
	db.pragma("journal_mode = WAL");
	db.pragma("foreign_keys = OFF"); // dependants are moved and cleared by the operations
	db.pragma("secure_delete = ON"); // else deleted words stay in the file until others need the room
}
