const RAISED = new Map(
	Array.from("0123456789+-−=()ni", (sign, at) => [sign, "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿⁱ"[at] ?? ""]),
);
/** "23" as the "²³" of 10²³: the editor knows no raised words. Null where a sign has no such twin. */
export const raised = (words: string): string | null => {
	const signs = Array.from(words, (sign) => RAISED.get(sign));
	return signs.includes(undefined) ? null : signs.join("");
};
