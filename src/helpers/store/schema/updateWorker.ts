import BetterSqlite from "better-sqlite3";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { answerQuestions } from "#helpers/app/processes/workerThread.ts";
import { migrate } from "./migrate.ts";
import { prepareWriting } from "./prepareWriting.ts";

answerQuestions((file: string) => {
	const db = new BetterSqlite(file, { fileMustExist: true });
	try {
		prepareWriting(db);
		migrate(db, debugLogger);
	} finally {
		db.close();
	}
});
