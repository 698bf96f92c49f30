/*
 * Migrates the file named in the first argument and answers with its exit code, which updateStore
 * awaits in the parent process.
 */
import BetterSqlite from "better-sqlite3";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { migrate } from "./migrate.ts";
import { prepareWriting } from "./prepareWriting.ts";

const [file = ""] = process.argv.slice(2);
const updated = attempt(debugLogger, { failure: "Updating the store", scope: "database" }, () => {
	const db = new BetterSqlite(file, { fileMustExist: true });
	try {
		// Before migrate, so that secure_delete covers what its steps delete.
		prepareWriting(db);
		migrate(db, debugLogger);
	} finally {
		db.close();
	}
	return { success: true };
});
process.exitCode = updated.success ? 0 : 1;
