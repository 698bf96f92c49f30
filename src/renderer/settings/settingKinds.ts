import type { AppBridge } from "#bridge/appBridge.ts";
import type { Result } from "#types/result.ts";

type Save = (value: string) => Promise<Result>;
/** The names of the members that read and save a secret, without their "get" and "save". */
export type SecretMember = {
	[K in keyof AppBridge]-?: K extends `save${infer Name}`
		? `get${Name}` extends keyof AppBridge
			? NonNullable<AppBridge[K]> extends Save
				? Name
				: never
			: never
		: never;
}[keyof AppBridge];

export interface StoredOptions<T> {
	/** Follows the user's account to other machines. */
	backup?: true;
	/** The same value again does nothing at all, instead of being told once more. */
	onlyIfChanged?: true;
	/** What this window itself does with a new value, wherever it comes from. */
	apply?(value: T): void;
	/**
	 * For what the main process must know: runs when the value was set in this window or restored from the account.
	 * `group` holds the values of all settings that share this function: one call is enough for them.
	 */
	tellMain?(bridge: AppBridge, value: T, group: object): unknown;
	/** Told by each window at its start, too, and when another one has changed it. Others are kept by the main process itself. */
	isToldAtStart?: true;
	/** The main process writes its configuration file a little later. */
	savesEnv?: true;
	/** Begins the line that is logged when telling it fails. */
	failure?: string;
}
export interface Stored<T> extends StoredOptions<T> {
	kind: "stored";
	initial: T;
	/** From the text in the shared storage. Never fails: what can't be read gives a usable value. */
	read(text: string): T;
	write(value: T): string;
	/** What a setter makes of the value that it is given; undefined refuses it. */
	accept(value: T): T | undefined;
	/** Where a running window reads a text differently than a new one. */
	readAgain?(text: string): T;
}
export interface Secret {
	kind: "secret";
	initial: string;
	id: string;
	member: SecretMember;
	/** A provider's key; the reasoning service remembers it under this name. Others are credentials. */
	provider?: string;
}

const same = <T>(value: T): T => value;

export const text = (initial = "", options: StoredOptions<string> = {}): Stored<string> => ({
	kind: "stored",
	initial,
	read: same,
	write: same,
	accept: same,
	...options,
});

export const flag = (initial: boolean, options: StoredOptions<boolean> = {}): Stored<boolean> => ({
	kind: "stored",
	initial,
	read: (stored) => (initial ? stored !== "false" : stored === "true"),
	readAgain: (stored) => stored === "true",
	write: String,
	accept: same,
	...options,
});

/** Holds one of these values, offered in this order. */
export interface Choice<V extends string> extends Stored<V> {
	values: readonly V[];
}
interface ChoiceOptions<V extends string> extends StoredOptions<V> {
	/** What any other stored text means; the initial value unless said otherwise. */
	other?: V;
	/** The setter refuses what isn't listed. */
	isStrict?: true;
}
export const choice = <const V extends string>(
	values: readonly V[],
	initial: NoInfer<V>,
	{ other = initial, isStrict, ...options }: ChoiceOptions<NoInfer<V>> = {},
): Choice<V> => ({
	kind: "stored",
	initial,
	values,
	read: (stored) => values.find((value) => value === stored) ?? other,
	write: same,
	accept: (value) => (isStrict && !values.includes(value) ? undefined : value),
	...options,
});

/** What a field for this number accepts. */
export interface Limits {
	min: number;
	max: number;
}
/** `clamp` turns anything into a number within the limits. */
export const number = (
	clamp: (value: unknown) => number,
	options: StoredOptions<number> & { accept?: (value: number) => number; initial?: number } = {},
): Stored<number> => ({
	kind: "stored",
	initial: clamp(undefined),
	read: clamp,
	write: String,
	accept: clamp,
	...options,
});

export const list = <T>(
	options: StoredOptions<T[]> & { keeps?: (entry: T) => boolean } = {},
): Stored<T[]> => ({
	kind: "stored",
	initial: [],
	read: (stored) => {
		try {
			const entries: unknown = JSON.parse(stored);
			return Array.isArray(entries) ? entries.filter(options.keeps ?? (() => true)) : [];
		} catch {
			return []; // written by an older version, or by hand
		}
	},
	write: (entries) => JSON.stringify(entries),
	accept: same,
	...options,
});

/** Held in memory and by the main process; never in the shared storage. */
export const secret = (id: string, member: SecretMember, provider?: string): Secret => ({
	kind: "secret",
	initial: "",
	id,
	member,
	provider,
});
