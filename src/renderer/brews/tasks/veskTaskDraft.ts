import type { ActionItem } from "#types/store.ts";
import { DEFAULT_VESK_TASK_ICON, VESK_TASK_PROMPT_MAX_CHARS } from "#utils/brews/veskTaskValidation.ts";

/** A VeskTask as it is being written. */
export interface VeskTaskDraft {
	/** Null: a new one. */
	id: number | null;
	name: string;
	description: string;
	prompt: string;
	icon: string;
}
export const newDraft: VeskTaskDraft = {
	id: null,
	name: "",
	description: "",
	prompt: "",
	icon: DEFAULT_VESK_TASK_ICON,
};
const NEARLY_FULL = Math.floor(VESK_TASK_PROMPT_MAX_CHARS * 0.9);

export const draftOf = ({ id, name, description, prompt, icon }: ActionItem): VeskTaskDraft => ({
	id,
	name,
	description,
	prompt,
	icon: icon || DEFAULT_VESK_TASK_ICON,
});

/** @param stored null: it is new, or was deleted meanwhile */
export function isChanged(draft: VeskTaskDraft, stored: VeskTaskDraft | null): boolean {
	if (draft.id === null) return Boolean(draft.name.trim() || draft.prompt.trim());
	const fields = ["name", "description", "prompt", "icon"] as const;
	return stored !== null && fields.some((field) => draft[field] !== stored[field]);
}

/** Blanks at both ends count, too. */
export function promptState({ prompt }: VeskTaskDraft): "empty" | "fits" | "nearly full" | "too long" {
	if (prompt.length > VESK_TASK_PROMPT_MAX_CHARS) return "too long";
	if (!prompt.trim()) return "empty";
	return prompt.length >= NEARLY_FULL ? "nearly full" : "fits";
}

/** What is stored. */
export const trimmed = ({ name, description, prompt, icon }: VeskTaskDraft) => ({
	name: name.trim(),
	description: description.trim(),
	prompt: prompt.trim(),
	icon,
});
