import type { Failure } from "#types/result.ts";
import { errorMessage } from "./errorMessage.ts";
import type { Log } from "./log.ts";

type ErrorLog = Pick<Log, "error">;
/** The line in the log, alone or with where it belongs and what it was about. */
type Label = string | { failure: string; scope?: string; about?: object };

/** Answers what `run` does. When that throws or rejects, the failure is logged, and it is the answer. */
export function attempt<T>(log: ErrorLog, label: Label, run: () => Promise<T>): Promise<T | Failure>;
export function attempt<T>(log: ErrorLog, label: Label, run: () => T): T | Failure;
export function attempt(log: ErrorLog, label: Label, run: () => unknown): unknown {
	const fail = (thrown: unknown): Failure => {
		const { failure, scope, about } = typeof label === "string" ? { failure: label } : label;
		const error = errorMessage(thrown);
		log.error(failure, { ...about, error }, scope);
		return { success: false, error };
	};
	try {
		const answer = run();
		return answer instanceof Promise ? answer.catch(fail) : answer;
	} catch (error) {
		return fail(error);
	}
}
