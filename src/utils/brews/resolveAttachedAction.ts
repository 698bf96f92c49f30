import type { ActionItem, NoteItem } from "#types/store.ts";

/** The VeskTask that a note brews with: its own while that exists, else the user's default. */
export function resolveAttachedAction<T extends Pick<ActionItem, "id" | "is_default" | "is_builtin">>(
	actions: readonly T[],
	attachedActionId?: number | null,
): T | null {
	return (
		actions.find(({ id }) => id === attachedActionId) ??
		actions.find((action) => action.is_default === 1) ??
		actions.find((action) => action.is_builtin === 1) ??
		actions[0] ??
		null
	);
}

export const shouldAutoBrew = (note: Pick<NoteItem, "auto_generate_brews"> | null | undefined): boolean =>
	note?.auto_generate_brews === 1;
