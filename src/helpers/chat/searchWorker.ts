import { parentPort } from "node:worker_threads";
import BetterSqlite, { type Database } from "better-sqlite3";
import { storeContext } from "#helpers/store/storeContext.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { type SearchOperations, searchOperations } from "./searchOperations.ts";
import type { SearchAnswer, SearchQuestion } from "./searchThread.ts";

const owner: { db: Database | null } = { db: null };
const unheard = () => {}; // the answer carries the failure, and whoever asked logs it
const operations = searchOperations(
	storeContext(owner, { debug: unheard, info: unheard, warn: unheard, error: unheard }),
);

/** The store is opened for each question, so that its file may be replaced or deleted between two of them. */
function answer({ id, file, operation, args }: SearchQuestion): SearchAnswer {
	try {
		owner.db = new BetterSqlite(file, { readonly: true, fileMustExist: true });
		const run = operations[operation] as (
			...args: unknown[]
		) => ReturnType<SearchOperations[typeof operation]>;
		return { id, value: run(...args) };
	} catch (error) {
		return { id, error: errorMessage(error) };
	} finally {
		owner.db?.close();
		owner.db = null;
	}
}
parentPort?.on("message", (question: SearchQuestion) => parentPort?.postMessage(answer(question)));
