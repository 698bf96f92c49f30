export interface SearchableModel {
	value?: string;
	label?: string;
	description?: string;
}
/** A shorter list is read faster than searched. */
const SEARCH_THRESHOLD = 6;

/** The entries in which every word of the query occurs, in their own order. */
export function filterModelOptions<Model extends SearchableModel>(
	models: readonly Model[],
	query: string,
): readonly Model[] {
	const words = query.toLowerCase().split(/\s+/).filter(Boolean);
	if (words.length === 0) return models;
	return models.filter(({ value, label, description }) => {
		const text = [value, label, description].filter(Boolean).join(" ").toLowerCase();
		return words.every((word) => text.includes(word));
	});
}

export const shouldOfferSearch = (models: readonly unknown[], threshold = SEARCH_THRESHOLD): boolean =>
	models.length > threshold;
