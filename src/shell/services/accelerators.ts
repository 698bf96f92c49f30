/** A key press as the browser's `KeyboardEvent` tells it. */
export interface KeyPress {
	key: string;
	code: string;
	ctrlKey: boolean;
	altKey: boolean;
	shiftKey: boolean;
	metaKey: boolean;
}
type Modifier = "Control" | "Alt" | "Shift" | "Super";
export interface Accelerator {
	modifiers: Modifier[];
	/** "N", "F11", ",", "Escape". */
	key: string;
}

const ORDER: Modifier[] = ["Control", "Alt", "Shift", "Super"];
const MODIFIERS: Record<string, Modifier> = {
	control: "Control",
	ctrl: "Control",
	alt: "Alt",
	option: "Alt",
	shift: "Shift",
	super: "Super",
	meta: "Super",
	command: "Super",
	cmd: "Super",
};
const KEYS: Record<string, string> = { plus: "+", esc: "Escape", return: "Enter", " ": "Space" };
const MODIFIER_KEYS = ["Control", "Alt", "AltGraph", "Shift", "Meta"];

/** Reads "Shift+CmdOrCtrl+N"; null for a text that holds no key. */
export function parseAccelerator(text: string, platform: string): Accelerator | null {
	const found = new Set<Modifier>();
	let key: string | null = null;
	for (const part of text.split(/\+(?=.)/)) {
		const name = part.toLowerCase();
		const isEither = name === "cmdorctrl" || name === "commandorcontrol";
		const modifier = isEither ? (platform === "darwin" ? "Super" : "Control") : MODIFIERS[name];
		if (modifier) found.add(modifier);
		else if (key !== null) return null;
		else key = KEYS[name] ?? (part.length === 1 ? part.toUpperCase() : part);
	}
	return key ? { modifiers: ORDER.filter((modifier) => found.has(modifier)), key } : null;
}

export const acceleratorText = ({ modifiers, key }: Accelerator): string => [...modifiers, key].join("+");

/** How a key press is written as an accelerator; null where it can't be one: plain letters, modifiers alone. */
export function acceleratorFor(press: KeyPress): string | null {
	if (MODIFIER_KEYS.includes(press.key)) return null;
	const modifiers = ORDER.filter(
		(modifier) =>
			({ Control: press.ctrlKey, Alt: press.altKey, Shift: press.shiftKey, Super: press.metaKey })[modifier],
	);
	const isCommand = press.ctrlKey || press.altKey || press.metaKey || /^F\d+$/.test(press.key);
	return isCommand ? acceleratorText({ modifiers, key: keyOf(press) }) : null;
}

/** Letters and digits go by the key's place where Shift, Alt or a non-Latin layout types something else. */
function keyOf({ key, code }: KeyPress): string {
	if (/^[a-z]$/i.test(key)) return key.toUpperCase();
	const place = /^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1];
	return place ?? KEYS[key] ?? key;
}
