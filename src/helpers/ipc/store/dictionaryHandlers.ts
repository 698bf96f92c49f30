import type { dictation } from "#bridge/contract/dictation.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";

/** The words that recognition should spell right; the window that changes them tells nobody. */
export const dictionaryHandlers = ({ databaseManager }: { databaseManager: DatabaseManager }) =>
	({
		getDictionary: databaseManager.getDictionary,
		setDictionary: (words) => {
			// One word in place of the list would take the dictionary's place, letter by letter.
			if (!Array.isArray(words)) throw new Error("words must be an array");
			return databaseManager.setDictionary(words);
		},
	}) satisfies Partial<HandlersOf<typeof dictation>>;
