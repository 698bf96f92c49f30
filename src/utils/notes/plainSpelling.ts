const pairs = (letters: string, plain: string): Record<string, string> =>
	Object.fromEntries(Array.from(letters, (letter, place) => [letter, plain[place] ?? ""]));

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
	ї: "і",
	Ї: "І",
	ة: "ه",
	ى: "ي",
	ـ: "", // only makes a word longer
	...pairs("άέήίόύώϊϋΐΰ", "αεηιουωιυιυ"), // the index knows the accents of Latin letters alone
	...pairs("ΆΈΉΊΌΎΏΪΫ", "ΑΕΗΙΟΥΩΙΥ"),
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
/** Of a Japanese letter: the one that is half as wide, whose marks are signs of their own. */
const HALF_WIDTH = new Map<string, string>();
for (let code = 0xff66; code < 0xff9e; code++) {
	for (const mark of ["", "ﾞ", "ﾟ"]) {
		const half = String.fromCharCode(code) + mark;
		const letter = half.normalize("NFKC");
		if (letter.length === 1) HALF_WIDTH.set(letter, half);
	}
}
/** As keyboards write it. */
const composed = (text: string): string =>
	text.normalize().replace(/[\uff66-\uff9f]+/g, (half) => half.normalize("NFKC"));
/** The first as keyboards write it; names of files from a Mac have marks as signs of their own. */
export const writtenForms = (text: string): string[] => {
	const whole = composed(text);
	const half = Array.from(whole, (letter) => HALF_WIDTH.get(letter) ?? letter).join("");
	return [...new Set([whole, whole.normalize("NFD"), half])];
};

/** Accents that are stored apart, and vowel signs that few people type, may stand behind it; Arabic words are drawn out. */
const letterOf = (plain: string): string => {
	const forms = writtenForms(plain);
	return `${forms.length > 1 ? `(?:${forms.join("|")})` : `[${plain}${SPELLINGS.get(plain) ?? ""}]`}[\\p{M}ـ]*`;
};
const anyOf = (plain: string): string =>
	PAIRS.includes(plain)
		? `(?:${Array.from(plain, letterOf).join("")}|[${SPELLINGS.get(plain)}])`
		: letterOf(plain);

/** Finds words where no index does, as it would: "отчет" in "Отчёт", "cafe" in "CAFÉ", and the other way round. */
export const anySpelling = (words: string): RegExp => {
	const plain = Array.from(composed(words), (letter) => PLAIN.get(letter) ?? letter).join("");
	const literal = plain.toLowerCase().replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
	return new RegExp(literal.replace(SPELLED, anyOf).replace(/['’]/g, "['’]"), "giu");
};
