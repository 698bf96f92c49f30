import type { Database, Statement } from "better-sqlite3";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import type { Log } from "#utils/lib/log.ts";
import { createSays } from "./notes/says.ts";
import { isDamage } from "./rescue/damagedStore.ts";

export type StoreLog = Pick<Log, "debug" | "info" | "warn" | "error">;
type Scope = "database" | "notes" | "gcal" | "transcription";

/** What every subject of the store works with: the connection behind a guard, and one way to report failures. */
export interface StoreContext {
	log: StoreLog;
	/**
	 * One prepared statement for each text, so texts must not vary with the data: bind values, and hand over lists
	 * through `idList`. Never `iterate` while writing: the statement is shared.
	 */
	sql<Row = unknown>(text: string): Statement<unknown[], Row>;
	/** All or nothing. Nests inside a transaction that is already open. */
	transaction<T>(run: () => T): T;
	/** The operation, with its failures logged and then raised. `about` adds to the log line. */
	attempt<A extends unknown[], R>(
		failure: string,
		scope: Scope,
		run: (...args: A) => R,
		about?: (first: A[0], second: A[1]) => object,
	): (...args: A) => R;
	/** The operation, with its failures logged and then answered by `fallback`. */
	attemptOr<A extends unknown[], R>(
		failure: string,
		scope: Scope,
		fallback: (error: string) => NoInfer<R>,
		run: (...args: A) => R,
		about?: (first: A[0], second: A[1]) => object,
	): (...args: A) => R;
}

/** The connection is looked up at every use: it is closed from outside when the user resets the application. */
export function storeContext(
	owner: { db: Database | null },
	log: StoreLog,
	{ onDamage = () => {}, onWrite = () => {} }: { onDamage?(): void; onWrite?(): void } = {},
): StoreContext {
	const prepared = new WeakMap<Database, Map<string, Statement<unknown[], unknown>>>();
	const connection = () => {
		if (!owner.db) throw new Error("Database not initialized");
		return owner.db;
	};
	const attemptOr =
		<A extends unknown[], R>(
			failure: string,
			scope: Scope,
			fallback: (message: string, error: unknown) => R,
			run: (...args: A) => R,
			about?: (first: A[0], second: A[1]) => object,
		) =>
		(...args: A): R => {
			try {
				return run(...args);
			} catch (error) {
				// Closed on purpose, since the application ends or forgets its user: whoever comes late isn't a fault.
				const level = owner.db?.open === false ? "debug" : "error";
				log[level](failure, { ...about?.(args[0], args[1]), error: errorMessage(error) }, scope);
				if (isDamage(error)) onDamage();
				return fallback(errorMessage(error), error);
			}
		};
	const raise = (_message: string, error: unknown): never => {
		throw error;
	};
	return {
		log,
		sql<Row>(text: string) {
			const db = connection();
			let statements = prepared.get(db);
			if (!statements) {
				prepared.set(db, (statements = new Map()));
				db.function("says", { deterministic: true }, createSays());
				db.function("is_written_without_blanks", (text) => Number(isWrittenWithoutBlanks(String(text))));
			}
			let statement = statements.get(text);
			if (!statement) statements.set(text, (statement = db.prepare<unknown[], unknown>(text)));
			if (!statement.readonly) onWrite();
			return statement as Statement<unknown[], Row>;
		},
		transaction: (run) => connection().transaction(run)(),
		attempt: (failure, scope, run, about) => attemptOr(failure, scope, raise, run, about),
		attemptOr,
	};
}

/** Bound to `IN (SELECT value FROM json_each(?))`: a list of any length is one value. */
export const idList = (ids: readonly (number | string)[]): string => JSON.stringify(ids.map(Number));
export const IN_LIST = "IN (SELECT value FROM json_each(?))";

/** SQLite takes no booleans. */
export const bindable = (value: unknown): unknown => (typeof value === "boolean" ? Number(value) : value);

/** For `LIKE ? ESCAPE '\'`: the text anywhere, its own wildcards taken as they are. */
export const containing = (text: string): string => `%${text.replace(/[\\%_]/g, "\\$&")}%`;
