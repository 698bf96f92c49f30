import { recordOf, textOf } from "./loose.ts";

/** What a language model hands to a tool. */
export type ToolArgs = Record<string, unknown>;
export interface ToolCall {
	id: string;
	name: string;
	args: ToolArgs;
}

const MAX_LABEL_QUERY = 60;
const NO_RECORD = "Tool arguments must be a JSON object.";
const isRecord = (value: unknown): value is ToolArgs => value instanceof Object && !Array.isArray(value);

/** Models write arguments as a record or as JSON text, and sometimes as neither. */
export function parseToolArgs(value: unknown): { args: ToolArgs; argsError?: string } {
	if (isRecord(value)) return { args: value };
	if (value instanceof Object) return { args: {}, argsError: NO_RECORD };
	const text = textOf(value).trim();
	if (!text) return { args: {} };
	try {
		const parsed: unknown = JSON.parse(text);
		return isRecord(parsed) ? { args: parsed } : { args: {}, argsError: NO_RECORD };
	} catch {
		return { args: {}, argsError: "Tool arguments were not valid JSON." };
	}
}

/**
 * Invisible signs that show words in another order than they have, or are a text themselves, which models and servers can
 * read: a yes would be given to another text. Some flags and some Chinese and Japanese characters end with such a sign.
 */
const HIDDEN =
	/[\u202a-\u202e\u2066-\u2069]|(?<!\p{Script=Han}|\u{1f3f4}[\u{e0020}-\u{e007f}]{0,5})[\u{e0000}-\u{e0fff}]/gu;
/** Models write numbers as texts and the other way round. Whatever else isn't of its type is refused, with null. */
function readValue(value: unknown, type: unknown): unknown {
	if (type !== "string" && type !== "number" && type !== "integer") return value;
	if (typeof value !== "string" && typeof value !== "number") return null;
	if (type === "string") return textOf(value).replace(HIDDEN, "");
	return Number.isFinite(Number(value)) ? Number(value) : null;
}
/**
 * The arguments that a tool knows, by its schema. Models, and notes that lead them, put others beside them: who is asked
 * for a yes would read those.
 */
export function takeToolArgs(given: ToolArgs, schema: ToolArgs): { args: ToolArgs; argsError?: string } {
	const args: ToolArgs = {};
	for (const [name, property] of Object.entries(recordOf(schema.properties))) {
		if (given[name] === undefined || given[name] === null) continue;
		const { type } = recordOf(property);
		args[name] = readValue(given[name], type);
		if (args[name] === null) return { args: {}, argsError: `"${name}" must be a ${textOf(type)}.` };
	}
	const needed = Array.isArray(schema.required) ? schema.required.map(textOf) : [];
	const isLacking = needed.some((name) => !(name in args));
	const isEmpty = needed.length > 0 && needed.every((name) => args[name] === "");
	return isLacking || isEmpty ? { args, argsError: `Arguments needed: ${needed.join(", ")}.` } : { args };
}

const sortKeys = (_key: string, value: unknown): unknown =>
	isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
/** The same for calls that ask for the same thing. */
export const toolCallKey = (name: string, args?: ToolArgs): string =>
	`${name}:${JSON.stringify(args ?? {}, sortKeys)}`;

/** What stands in the place of a result that had to go. */
export function toolResultLabel({ name, args }: Pick<ToolCall, "name" | "args">): string {
	const id = textOf(args.id);
	if (id) return `${name} #${id}`;
	const { query } = args;
	return typeof query === "string" && query ? `${name} "${query.slice(0, MAX_LABEL_QUERY)}"` : name;
}
