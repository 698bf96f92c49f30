import { SETTINGS_SEARCH_INDEX, type SettingsSearchEntry } from "#config/settingsSearchIndex.ts";

const MOST_HITS = 12;

/** The entries that have the text in their words, in the order of the index. `translate` gives the words on the screen. */
export function searchSettings(
	query: string,
	translate: (key: SettingsSearchEntry["labelKey"]) => string,
): SettingsSearchEntry[] {
	const wanted = query.trim().toLowerCase();
	if (!wanted) return [];
	const fits = ({ id, labelKey, descriptionKey, keywords }: SettingsSearchEntry) => {
		const description = descriptionKey ? translate(descriptionKey) : "";
		const places = [translate(labelKey), description, keywords.join(" "), id];
		return places.some((place) => place.toLowerCase().includes(wanted));
	};
	return SETTINGS_SEARCH_INDEX.filter(fits).slice(0, MOST_HITS);
}
