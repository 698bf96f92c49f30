import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";

/** The store's file can't be opened, for it isn't sound any more. */
export class DamagedStore extends Error {
	constructor(
		readonly file: string,
		cause: unknown,
	) {
		super(errorMessage(cause), { cause });
	}
}
export const isDamage = (error: unknown): boolean =>
	/^SQLITE_(?:CORRUPT|NOTADB)/.test(errorCode(error) ?? "");
