/** Two sentences of the same language; the first one has no mark at its end yet. */
export const joinSentences = (first: string, second: string): string =>
	/[\u3000-\u9fff\uff00-\uffef]$/.test(first) ? `${first}。${second}` : `${first}. ${second}`;
