import type { VeskTaskErrorCode } from "#types/store.ts";

export const VESK_TASK_NAME_MAX_CHARS = 80;
export const VESK_TASK_DESCRIPTION_MAX_CHARS = 200;
/** About 1250 tokens, which leaves room for the note on a model with the smallest window. */
export const VESK_TASK_PROMPT_MAX_CHARS = 4000;
/** Those that come with the application count. */
export const VESK_TASK_MAX_COUNT = 50;

/** In the order in which they are offered. */
export const VESK_TASK_ICONS = [
	"list-checks",
	"sparkles",
	"zap",
	"file-text",
	"coffee",
	"wand",
	"clipboard-list",
	"book-open",
	"users",
	"align-left",
	"briefcase",
	"square-check",
	"message-circle-question",
	"lightbulb",
] as const;
export const DEFAULT_VESK_TASK_ICON = "list-checks";
/** From this share of the model's window on, a VeskTask's prompt is what leaves no room for the note. */
const PROMPT_BOTTLENECK_FRACTION = 0.2;

export interface VeskTaskInput {
	name?: string | null;
	description?: string | null;
	prompt?: string | null;
	icon?: string | null;
}
export type VeskTaskValidation =
	| { ok: true; value: { name: string; description: string; prompt: string; icon: string } }
	| { ok: false; code: VeskTaskErrorCode; params?: Record<string, number> };

/** What the editor and the store accept; the first failing line is the answer. */
export function validateVeskTaskInput(input: VeskTaskInput = {}): VeskTaskValidation {
	const text = (value: string | null | undefined) => String(value ?? "").trim();
	const name = text(input.name);
	const description = text(input.description);
	const prompt = text(input.prompt);
	const icon = text(input.icon) || DEFAULT_VESK_TASK_ICON;
	const refuse = (code: VeskTaskErrorCode, params?: Record<string, number>): VeskTaskValidation => ({
		ok: false,
		code,
		...(params && { params }),
	});
	if (!name) return refuse("nameRequired");
	if (name.length > VESK_TASK_NAME_MAX_CHARS) return refuse("nameTooLong", { max: VESK_TASK_NAME_MAX_CHARS });
	if (description.length > VESK_TASK_DESCRIPTION_MAX_CHARS) {
		return refuse("descriptionTooLong", { max: VESK_TASK_DESCRIPTION_MAX_CHARS });
	}
	if (!prompt) return refuse("promptRequired");
	if (prompt.length > VESK_TASK_PROMPT_MAX_CHARS) {
		return refuse("promptTooLong", { max: VESK_TASK_PROMPT_MAX_CHARS, actual: prompt.length });
	}
	if (!VESK_TASK_ICONS.some((known) => known === icon)) return refuse("invalidIcon");
	return { ok: true, value: { name, description, prompt, icon } };
}

/** Whether a brew that found no room should blame the VeskTask's prompt or the model's window. */
export const isPromptTheBottleneck = (promptTokens: number, contextTokens: number): boolean =>
	contextTokens > 0 && promptTokens / contextTokens >= PROMPT_BOTTLENECK_FRACTION;
