/** Letters that people type in either way, and how every search reads them. Accents are no matter of this table. */
export const PLAIN_LETTERS: Readonly<Record<string, string>> = {
	ё: "е",
	Ё: "Е",
	أ: "ا",
	إ: "ا",
	آ: "ا",
	œ: "oe",
	Œ: "OE",
	æ: "ae",
	Æ: "AE",
	ß: "ss",
	ẞ: "SS",
	đ: "d",
	Đ: "D",
	ł: "l",
	Ł: "L",
	ø: "o",
	Ø: "O",
	ı: "i",
};
const LETTERS = new RegExp(`[${Object.keys(PLAIN_LETTERS).join("")}]`, "g");

export const plainSpelling = (text: string): string =>
	text.replace(LETTERS, (letter) => PLAIN_LETTERS[letter] ?? letter);

/** The index reads Latin letters without their accents by itself. */
const PLAIN = new Map(Object.entries(PLAIN_LETTERS));
for (let code = 0xc0; code < 0x1f00; code++) {
	const letter = String.fromCharCode(code);
	const plain = /^[a-z](?=\p{M})/iu.exec(letter.normalize("NFD"))?.[0];
	if (plain) PLAIN.set(letter, plain);
}
/** Of each plain letter, or two of them: what they stand for. */
const SPELLINGS = new Map<string, string>();
for (const [letter, plain] of PLAIN) {
	const key = plain.toLowerCase();
	SPELLINGS.set(key, `${SPELLINGS.get(key) ?? ""}${letter}`);
}
const PAIRS = [...SPELLINGS.keys()].filter((plain) => plain.length > 1);
const SPELLED = new RegExp(`${PAIRS.join("|")}|\\p{L}`, "gu");
/** Accents that are stored apart, and vowel signs that few people type, may stand behind it. */
const letterOf = (plain: string): string => `[${plain}${SPELLINGS.get(plain) ?? ""}]\\p{M}*`;
const anyOf = (plain: string): string =>
	PAIRS.includes(plain)
		? `(?:${Array.from(plain, letterOf).join("")}|[${SPELLINGS.get(plain)}])`
		: letterOf(plain);

/** Finds words where no index does, as it would: "отчет" in "Отчёт", "cafe" in "CAFÉ", and the other way round. */
export const anySpelling = (words: string): RegExp => {
	const plain = Array.from(words.normalize(), (letter) => PLAIN.get(letter) ?? letter).join("");
	const literal = plain.toLowerCase().replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
	return new RegExp(literal.replace(SPELLED, anyOf), "giu");
};
