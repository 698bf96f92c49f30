import type { ParseKeys } from "i18next";
import { SETTINGS_SEARCH_INDEX, type SettingsSearchEntry } from "#config/settingsSearchIndex.ts";
import { anySpelling } from "#utils/notes/plainSpelling.ts";
import { typedWords } from "#utils/notes/typedWords.ts";
import { descriptionOf } from "./descriptionOf.ts";

const MOST_HITS = 12;

/**
 * The entries that have the text among their own words, in the order of the index; behind them those with a row that says
 * it, then those that have each of its words somewhere. `translate` gives the words on the screen, and "" where there are none.
 */
export function searchSettings(query: string, translate: (key: ParseKeys) => string): SettingsSearchEntry[] {
	const typed = typedWords(query);
	if (typed.length === 0) return [];
	const wanted = anySpelling(typed.join(" "));
	const words = typed.map(anySpelling);
	const say = (keys: readonly (ParseKeys | undefined)[]) => keys.map((key) => (key ? translate(key) : ""));
	const hits = SETTINGS_SEARCH_INDEX.map((entry) => {
		const { id, labelKey, descriptionKey, keywords, rows = [] } = entry;
		const own = [...say([labelKey, descriptionKey]), keywords.join(" "), id];
		const all = [...own, ...say(rows), ...say(rows.map((row) => descriptionOf(row) as ParseKeys))];
		const has = (places: string[], text: RegExp) => places.some((place) => place.search(text) >= 0);
		const isFound = [has(own, wanted), has(all, wanted), words.every((word) => has(all, word))];
		return { entry, rank: isFound.indexOf(true) };
	});
	const found = hits.filter(({ rank }) => rank >= 0).toSorted((one, other) => one.rank - other.rank);
	return found.map(({ entry }) => entry).slice(0, MOST_HITS);
}
