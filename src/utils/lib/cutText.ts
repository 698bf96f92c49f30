/** The beginning of a text, never with half a character at its end: strict servers refuse that. */
export function cutText(text: string, length: number): string {
	if (text.length <= length) return text;
	const isHalf = /[\uD800-\uDBFF]/.test(text.charAt(length - 1));
	return text.slice(0, isHalf ? length - 1 : length);
}
