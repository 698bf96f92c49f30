/** A key with its modifiers, as X counts them. */
export interface XAccelerator {
	modifiers: number;
	/** The key's possible symbols, the likeliest first. */
	keysyms: number[];
}

export const Modifier = { shift: 1, control: 4, alt: 8, super: 64 };
const MODIFIERS: Record<string, number> = {
	shift: Modifier.shift,
	control: Modifier.control,
	ctrl: Modifier.control,
	commandorcontrol: Modifier.control,
	cmdorctrl: Modifier.control,
	alt: Modifier.alt,
	option: Modifier.alt,
	super: Modifier.super,
	meta: Modifier.super,
	command: Modifier.super,
	cmd: Modifier.super,
};
const KEYS: Record<string, number[]> = {
	space: [0x20],
	esc: [0xff1b],
	escape: [0xff1b],
	tab: [0xff09],
	enter: [0xff0d],
	return: [0xff0d],
	backspace: [0xff08],
	up: [0xff52],
	down: [0xff54],
	left: [0xff51],
	right: [0xff53],
	insert: [0xff63],
	delete: [0xffff],
	home: [0xff50],
	end: [0xff57],
	pageup: [0xff55],
	pagedown: [0xff56],
	pause: [0xff13],
	printscreen: [0xff61],
	scrolllock: [0xff14],
	numlock: [0xff7f],
	numadd: [0xffab],
	numsub: [0xffad],
	nummult: [0xffaa],
	numdiv: [0xffaf],
	numdec: [0xff9f, 0xffae, 0xffac], // as the key is named without Num Lock; a key of old keyboards has the point alone
	mediaplaypause: [0x1008ff14],
	mediastop: [0x1008ff15],
	medianexttrack: [0x1008ff17],
	mediaprevioustrack: [0x1008ff16],
};

function keysymsOf(key: string): number[] | undefined {
	if (/^[!-~´¨]$/.test(key)) return [key.charCodeAt(0)];
	const [, kind, digits] = /^(f|num)(\d{1,2})$/.exec(key) ?? [];
	const number = Number(digits);
	if (kind === "f" && number >= 1 && number <= 24) return [0xffbd + number];
	if (kind === "num" && number <= 9) return [0xffb0 + number];
	return KEYS[key];
}

/** "Control+Shift+Space"; null for a text that names no key, or modifiers alone. */
export function parseXAccelerator(text: string): XAccelerator | null {
	const parts = text.toLowerCase().split("+");
	const keysyms = keysymsOf(parts.pop()?.trim() ?? "");
	const masks = parts.map((part) => MODIFIERS[part.trim()]);
	if (!keysyms || masks.includes(undefined)) return null;
	return { keysyms, modifiers: masks.reduce<number>((sum, mask) => sum | (mask ?? 0), 0) };
}
