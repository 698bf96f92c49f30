/** Answers that say whether something worked. Callers branch on `code`, people read `error`. */
export interface Failure<C extends string = string> {
	success: false;
	error: string;
	code?: C;
}
export type Result<T extends object = object, C extends string = string> =
	({ success: true } & T) | Failure<C>;

/** The answer of a write that hands back what it wrote: `Saved<"note", NoteItem>`. */
export type Saved<K extends string, T> = Result<{ [P in K]: T }>;

/** For answers without anything to hand back. */
export interface Outcome {
	success: boolean;
	error?: string;
}
