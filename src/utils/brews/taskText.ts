import type { ActionItem } from "#types/store.ts";

/** VeskTasks that come with the application speak the language of the interface. Their keys are known to the store alone. */
export function taskText(translator: object, action: ActionItem, field: "name" | "description"): string {
	const texts = translator as { exists(key: string): boolean; t(key: string): string };
	const key = `${action.translation_key}.${field}`;
	return action.translation_key && texts.exists(key) ? texts.t(key) : action[field];
}
