import type { ShellPage } from "#types/shell.ts";

/**
 * A row of the contract is a runtime value (kind and channel) that carries its types along.
 * The bridge object, the handlers' types, the event map and the test client all derive from these rows.
 */
declare const carried: unique symbol;
interface Carries<T> {
	readonly [carried]?: { types: T };
}
/** Types without a value: `as<(id: number) => NoteItem | null>()`. */
export const as = <T>(): Carries<T> => ({});

// biome-ignore format: one shape a line
type AnyFunction = (...args: never[]) => unknown;

export interface RequestRow<C extends string = string, F = AnyFunction> extends Carries<F> {
	kind: "request";
	channel: C;
}
export interface SendRow<C extends string = string, F = AnyFunction> extends Carries<F> {
	kind: "send";
	channel: C;
}
/** "payload" hands over the value, "signal" nothing, "raw" a stand-in for the message and then the value. */
export interface EventRow<C extends string = string, P = unknown, D extends Delivery = Delivery>
	extends Carries<P> {
	kind: "event";
	channel: C;
	delivery: D;
	/** It waits for a page that doesn't listen yet: for ever, if nothing is said. */
	lifeMs?: number;
}
/** The main process asks a page. One that has no answer says so at once, a busy one may take as long as the limit. */
export interface QuestionRow<C extends string = string, F = AnyFunction> extends Carries<F> {
	kind: "question";
	channel: C;
	limitMs: number;
}
export interface LocalRow<F = AnyFunction> extends Carries<F> {
	kind: "local";
}
export type Delivery = "payload" | "signal" | "raw";
export type Row = RequestRow | SendRow | EventRow | QuestionRow | LocalRow;
/** Members that reshape what they were given; the handler sees the packed arguments. */
export interface Packed<W extends unknown[] = unknown[]> {
	pack: (...args: never[]) => W;
}

export const request = <const C extends string, F extends AnyFunction>(
	channel: C,
	_types: Carries<F>,
): RequestRow<C, F> => ({ kind: "request", channel });
export const send = <const C extends string, F extends AnyFunction>(
	channel: C,
	_types: Carries<F>,
): SendRow<C, F> => ({ kind: "send", channel });
type Life = Pick<EventRow, "lifeMs">;
/** What it tells is over a moment later: a dictation would begin that nobody expects any more. */
export const OF_THIS_MOMENT: Life = { lifeMs: 0 };
/** Behind a first run or a sign-in nobody remembers for longer what was asked for. */
export const EXPECTED_NOW: Life = { lifeMs: 30_000 };
export const event = <const C extends string, P>(
	channel: C,
	_types: Carries<P>,
	life?: Life,
): EventRow<C, P, "payload"> => ({ kind: "event", channel, delivery: "payload", ...life });
export const signal = <const C extends string>(channel: C, life?: Life): EventRow<C, void, "signal"> => ({
	kind: "event",
	channel,
	delivery: "signal",
	...life,
});
export const rawEvent = <const C extends string, P>(
	channel: C,
	_types: Carries<P>,
	life?: Life,
): EventRow<C, P, "raw"> => ({ kind: "event", channel, delivery: "raw", ...life });
export const question = <const C extends string, F extends AnyFunction>(
	channel: C,
	_types: Carries<F>,
	{ limitMs }: { limitMs: number },
): QuestionRow<C, F> => ({ kind: "question", channel, limitMs });
export const local = <F extends AnyFunction>(_types: Carries<F>): LocalRow<F> => ({ kind: "local" });
export const pack = <
	C extends string,
	F extends AnyFunction,
	R extends RequestRow<C, F> | SendRow<C, F>,
	W extends unknown[],
>(
	row: R,
	packer: (...args: Parameters<CarriedBy<R>>) => W,
): R & Packed<W> => ({ ...row, pack: packer as (...args: never[]) => W });
export const domain = <const T extends Record<string, Row>>(table: T): T => table;

/** Function types come out as they went in, so that parameter names survive into the editor. */
type CarriedBy<R> = R extends Carries<infer T> ? (T extends AnyFunction ? T : never) : never;
type PayloadOf<R> = R extends EventRow<string, infer P> ? P : never;

type Member<R> = R extends RequestRow
	? (...args: Parameters<CarriedBy<R>>) => Promise<Awaited<ReturnType<CarriedBy<R>>>>
	: R extends SendRow
		? (...args: Parameters<CarriedBy<R>>) => void
		: R extends EventRow<string, infer P, infer D>
			? (
					callback: D extends "signal"
						? () => void
						: D extends "raw"
							? (event: unknown, payload: P) => void
							: (payload: P) => void,
				) => () => void
			: R extends QuestionRow
				? (answerer: Answerer<CarriedBy<R>>) => () => void
				: R extends LocalRow
					? CarriedBy<R>
					: never;
type Answerer<F extends AnyFunction> = (...args: Parameters<F>) => ReturnType<F> | Promise<ReturnType<F>>;

/** What windows see of one table. */
export type MembersOf<T> = { [K in keyof T]: Member<T[K]> };

type WireArguments<R> = R extends Packed<infer W> ? W : Parameters<CarriedBy<R>>;
type Reply<R> = R extends SendRow ? void : Awaited<ReturnType<CarriedBy<R>>>;
/** A handler that must know which page asked is wrapped: `fromPage((page, ...args) => answer)`. */
export interface FromPage<A extends unknown[], R> {
	fromPage: (page: ShellPage, ...args: A) => R | Promise<R>;
}
export const fromPage = <A extends unknown[], R>(
	handler: (page: ShellPage, ...args: A) => R | Promise<R>,
): FromPage<A, R> => ({ fromPage: handler });
type Handler<R> =
	((...args: WireArguments<R>) => Reply<R> | Promise<Reply<R>>) | FromPage<WireArguments<R>, Reply<R>>;

/** What the main process answers of one table: every request and send, none misspelt. */
export type HandlersOf<T> = {
	[K in keyof T as T[K] extends RequestRow | SendRow ? K : never]: Handler<T[K]>;
};

/** What a question needs to be told, and what a page answers. */
export type Asked<R> = Parameters<CarriedBy<R>>;
export type Answer<R> = ReturnType<CarriedBy<R>>;

/** Channel to payload, for everything that sends events. */
export type EventsOf<T> = {
	[K in keyof T as T[K] extends EventRow<infer C> ? C : never]: PayloadOf<T[K]>;
};
