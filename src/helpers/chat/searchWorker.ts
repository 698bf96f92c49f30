import BetterSqlite, { type Database } from "better-sqlite3";
import { answerQuestions } from "#helpers/app/processes/workerThread.ts";
import { storeContext } from "#helpers/store/storeContext.ts";
import { type SearchOperations, searchOperations } from "./searchOperations.ts";
import type { SearchQuestion } from "./searchThread.ts";

const owner: { db: Database | null } = { db: null };
const unheard = () => {}; // the answer carries the failure, and whoever asked logs it
const operations = searchOperations(
	storeContext(owner, { debug: unheard, info: unheard, warn: unheard, error: unheard }),
);

/** The store is opened for each question, so that its file may be replaced or deleted between two of them. */
answerQuestions(({ file, operation, args }: SearchQuestion) => {
	try {
		owner.db = new BetterSqlite(file, { readonly: true, fileMustExist: true });
		const run = operations[operation] as (
			...args: unknown[]
		) => ReturnType<SearchOperations[typeof operation]>;
		return run(...args);
	} finally {
		owner.db?.close();
		owner.db = null;
	}
});
