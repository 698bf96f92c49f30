/** Words that say nothing about a topic. */
const STOP_WORDS = new Set(
	`a an and are as at be been but by can could did do does for from had has have how i if in into is it its me my no
	not of on or our so than that the their them then there these they this those to was we were what when where which who
	why will with would you your about any all also just more most some such only own same very`.split(/\s+/),
);
const MAX_TERMS = 8;
const MAX_HITS = 5;

export interface AgentSearchQuery {
	/** Lower case. */
	terms: string[];
	/** For the full-text index: any of the terms, each as the beginning of a word. Null: nothing to search for. */
	match: string | null;
}

/** A model's question as words, in every script. */
export function buildAgentSearchQuery(query: string): AgentSearchQuery {
	const words = query.toLowerCase().split(/[^\p{L}\p{N}]+/u);
	const telling = words.filter((word) => word && !STOP_WORDS.has(word) && !/^[\da-z]$/.test(word));
	const terms = [...new Set(telling)].slice(0, MAX_TERMS);
	return { terms, match: terms.length > 0 ? terms.map((term) => `"${term}"*`).join(" OR ") : null };
}

/** A word that fills a text doesn't outweigh all others. */
export function countHits(text: string, terms: readonly string[]): number {
	const lower = text.toLowerCase();
	return terms.reduce((sum, term) => {
		let hits = 0;
		for (let at = lower.indexOf(term); at >= 0 && hits < MAX_HITS; at = lower.indexOf(term, at + 1)) hits++;
		return sum + hits;
	}, 0);
}

export const EXCERPT_LENGTH = 240;
const LEAD = 80;

/** The place where the first term stands, on one line. */
export function excerptAround(text: string, terms: readonly string[]): string {
	const line = text.replace(/\s+/g, " ").trim();
	const lower = line.toLowerCase();
	const places = terms.map((term) => lower.indexOf(term)).filter((place) => place >= 0);
	const start = places.length > 0 ? Math.max(0, Math.min(...places) - LEAD) : 0;
	const end = start + EXCERPT_LENGTH;
	const part = line.slice(start, end).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, ""); // half characters
	return `${start > 0 ? "…" : ""}${part}${end < line.length ? "…" : ""}`;
}
