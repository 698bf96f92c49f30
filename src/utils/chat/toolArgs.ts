import { textOf } from "./loose.ts";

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
