/** What a pair of hands does: a kind, and the text, keys, button or place that belong to it. */
export type Step = readonly [
	kind:
		| "type"
		| "key"
		| "press"
		| "click"
		| "look"
		| "link"
		| "paste"
		| "append"
		| "title"
		| "leave"
		| "pause",
	value: string,
];

/**
 * The lists are split at commas, so no entry can hold one. The blank at the end of entries like "#
 * " belongs to them, as Markdown needs it for a heading or list.
 */
const WORDS = [
	..."the plan,milk,Ann,we meet at 9.,and go,so:,(see below)".split(","),
	..."5 * 3 * 2 = 30,*.log,snake_case_name,x==1,a = b,~5,C:\\dir\\_x".split(","),
	..."AT&T &amp; Co,<b>no</b>,a|b,$5,+1,#tag,[1],!,\\".split(","),
	..."**bold**,*soft*,_soft_,~~old~~,==seen==,`a * b`,[the docs](https://example.org/docs)".split(","),
	..."https://example.org/a_b,www.example.org,ann@example.org,http://example.org/x?a=1&b=2.".split(","),
	..."# ,## ,- ,* ,+ ,1. ,3) ,> ,- [ ] ,[x] ,```,| a | b |,[1]: https://example.org/r".split(","),
];
export const ADDRESSES = WORDS.filter((word) => word.startsWith("http")).map((word) =>
	word.replace(/\.$/, ""),
);
const SIGNS = Array.from("*_~=`[]()<>|#-+.\\&$:/\"'!");
/** Each with its weight. */
const KEYS = [
	"9 Return,3 shift+Return,3 Tab,2 shift+Tab,6 BackSpace,3 Delete,1 ctrl+BackSpace",
	"3 Home,4 End,3 Left,2 Right,3 Up,2 Down,2 ctrl+Left,3 ctrl+End,1 ctrl+Home",
	"3 shift+Left,2 shift+Right,5 ctrl+shift+Left,4 shift+Home,2 shift+Up,2 shift+Down,1 ctrl+a",
	"2 ctrl+z,1 ctrl+y,3 ctrl+z ctrl+y,2 ctrl+x,2 ctrl+c,4 ctrl+v",
	"4 ctrl+b,3 ctrl+i,1 ctrl+shift+s,2 ctrl+shift+h,1 ctrl+alt+1,1 ctrl+alt+3,1 ctrl+alt+0",
]
	.flatMap((line) => line.split(","))
	.flatMap((entry) => Array<string>(Number(entry[0])).fill(entry.slice(2)));
/**
 * The typist finds the buttons by these names, so they must equal the labels in the formatting
 * bar.
 */
const BUTTONS = "Bulleted list,Numbered list,Checklist,Inline code,Highlight,Bold,Divider".split(",");
/** Beside the text, where nothing else is pressed; below it, where there is little. */
const PLACES = "0.02 0.1,0.02 0.5,0.97 0.3,0.97 0.75".split(",");
/** In the title: how far from its beginning, and how many clicks. */
const TITLE_PLACES = ["0.1 1", "0.6 1", "0.95 1", "0.3 2"];
/** What opens over a text or beside it: keys or a button. */
export const LOOKS = [
	"ctrl+k",
	"[aria-label=Export]",
	".page-head .chip",
	"[aria-label=Formatting] [aria-haspopup=menu]",
];
/** What others write below a note. */
const BODIES = [
	"outside",
	"## Next\n- [ ] call *Ann*\n- [x] write\n\nsee",
	"1. a\n2. b\n   - c\n\n> quote **bold**\n> more",
	"One\n\n\n\nTwo **x**",
	"| Name | Role |\n|------|------|\n| Ann  | Lead |",
	"*   a\n*   b\n\n    second paragraph\n*   c",
	"~~~js\nconst a = `x`;\n~~~\n#### Deep\ntext right below\n- one\n- two\n## Next",
	"get_note_by_id, array[0], a * b, 2 == 2, \\*not soft\\* and ==seen==",
	'See <https://example.org/a> and [a **page**](https://example.org/b_c "Title")  \nnext line',
];
/**
 * The HTML table in PASTED has the same cells, so this is also the text expected after pasting
 * that one.
 */
export const TABLE = "| Name | Role |\n|---|---|\n| Ann | Lead |";
/**
 * What begins with "<" is put on the clipboard as HTML, the rest as plain text.
 */
const PASTED = [
	"plain words",
	" with blanks ",
	"Müller 漢字 👍",
	"one\ntwo\n\nthree",
	"- a\n- b\n  - c",
	"https://example.org/new_page",
	"2 * 3 * 4 and a_b_c",
	TABLE,
	"<p>From a <b>word </b>processor,<i> soft</i></p><p>next&nbsp;line</p>",
	"<table><tr><td>Name</td><td>Role</td></tr><tr><td>Ann</td><td>Lead</td></tr></table>",
	'<ul><li>one</li><li><p>two <a href="https://example.org/two">there</a></p></li></ul>',
	"<h2>Title</h2><div>first<br>second</div><div>third</div>",
	'<span style="font-weight:700">bold</span><span> 5 * 3 * 2</span>',
];

/** The same half a minute of work for the same seed. */
export function planWork(seed: number): Step[] {
	let state = seed * 2654435761;
	// Takes the place of Math.random, so that a difference can be played again from its seed. Each
	// call moves state on and mixes its bits; ">>> 0" makes the result unsigned, so the quotient
	// is at least 0 and below 1.
	const random = () => {
		state = (state + 0x6d2b79f5) | 0;
		let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
		mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
		return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
	};
	// The list must not be empty: the index runs from 0 to length - 1, and the cast relies on
	// that.
	const any = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
	const words = () => {
		// Array.from cuts the length to a whole number. 1 + random() * 3 stays below 4, so there
		// are one to three pieces.
		const some = Array.from({ length: 1 + random() * 3 }, () =>
			random() < 0.1 ? any(SIGNS) + any(SIGNS) : any(WORDS),
		);
		return some.join(random() < 0.1 ? "  " : " ") + any(["", " ", " "]);
	};
	return Array.from({ length: 30 }, (_, index): Step => {
		// One draw picks the kind by ranges: 40 % type, 40 % key, 2 % click, 2 % look, 5 % press,
		// 2 % link, 5 % paste, and 4 % for the list at the end. A draw of 0.87, for example, is a
		// press.
		const kind = random();
		if (kind < 0.4) return ["type", words()];
		if (kind < 0.8) return ["key", any(KEYS)];
		if (kind < 0.82) return ["click", any(PLACES)];
		if (kind < 0.84) return ["look", any(LOOKS)];
		if (kind < 0.89) return ["press", any(BUTTONS)];
		if (kind < 0.91) return ["link", "https://example.org/link"];
		if (kind < 0.96) return ["paste", any(PASTED)];
		// The whole list is built before one entry is picked, so its inner draws happen each time,
		// and changing it changes the plans that get here. The index gives each appended body a
		// last line of its own, such as "end7", for which the typist can wait.
		return any<Step>([
			["append", `${any(BODIES)}\n\nend${index}`],
			["append", `[brew:${index}|Plan|2026-01-31 10:00:00]`],
			["title", any(TITLE_PLACES)],
			["title", any(TITLE_PLACES)],
			["leave", ""],
			["pause", "1300"],
		]);
	});
}
