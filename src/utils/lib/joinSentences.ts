/** Of the same language. Those without a mark at their end get one; after a wide mark follows no blank. */
export function joinSentences(...sentences: string[]): string {
	const [first = "", ...rest] = sentences.filter(Boolean);
	return rest.reduce((text, next) => {
		const isWide = /[\u3000-\u9fff\uff00-\uffef]$/.test(text);
		const mark = /[.:!?…”“»。！？」]$/.test(text) ? "" : isWide ? "。" : ".";
		return `${text}${mark}${isWide ? "" : " "}${next}`;
	}, first);
}
