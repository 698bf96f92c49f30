import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";

/** What is read of a `KeyboardEvent`. */
export type PressedKey = Pick<KeyboardEvent, "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

/** Modifiers alone are a hotkey only when they were held on purpose. */
const CHORD_MS = 200;

/** Keys whose names differ from their codes. Letters, digits and function keys follow a pattern. */
const KEYS: Record<string, string> = {
	Backquote: "`",
	Minus: "-",
	Equal: "=",
	BracketLeft: "[",
	BracketRight: "]",
	Backslash: "\\",
	Semicolon: ";",
	Quote: "'",
	Comma: ",",
	Period: ".",
	Slash: "/",
	Escape: "Esc",
	ArrowUp: "Up",
	ArrowDown: "Down",
	ArrowLeft: "Left",
	ArrowRight: "Right",
	ScrollLock: "Scrolllock",
	NumLock: "Numlock",
	NumpadAdd: "numadd",
	NumpadSubtract: "numsub",
	NumpadMultiply: "nummult",
	NumpadDivide: "numdiv",
	NumpadDecimal: "numdec",
	MediaTrackNext: "MediaNextTrack",
	MediaTrackPrevious: "MediaPreviousTrack",
};
const SAME_NAME =
	/^(F([1-9]|1\d|2[0-4])|Space|Tab|Enter|Backspace|Insert|Delete|Home|End|PageUp|PageDown|Pause|PrintScreen|MediaPlayPause|MediaStop)$/;

/** What stands on the keys, by their codes. */
type KeyLabels = ReadonlyMap<string, string>;
export const readKeyLabels = async (): Promise<KeyLabels | undefined> => {
	const { keyboard } = navigator as { keyboard?: { getLayoutMap(): Promise<KeyLabels> } };
	return keyboard?.getLayoutMap();
};

function keyName(code: string, labels: KeyLabels | undefined): string | null {
	// Letters and signs are where their codes say on American keyboards only. Without Latin letters the place has to do.
	const label = /^[a-z]$/.test(labels?.get("KeyQ") ?? "") && labels?.get(code);
	// The capital of "ß" is "SS", which is no key.
	if (label && !/^(Digit|Numpad)/.test(code)) return label.replace(/[a-z]/, (letter) => letter.toUpperCase());
	const letter = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
	if (letter) return letter[1] ?? letter[2] ?? null;
	if (/^Numpad\d$/.test(code)) return code.replace("Numpad", "num");
	return KEYS[code] ?? (SAME_NAME.test(code) ? code : null);
}

interface Modifier {
	flag: "ctrlKey" | "metaKey" | "altKey" | "shiftKey";
	/** As in "ControlLeft" and "ControlRight". */
	code: string;
	name: string;
	rightName: string;
	label: string;
}
/** In the order of a hotkey's text. */
const modifiersOf = (platform: Platform): [Modifier, Modifier, Modifier, Modifier] => {
	const isMac = platform === "darwin";
	const meta = isMac
		? { name: "Command", rightName: "RightCommand", label: "Cmd" }
		: { name: "Super", rightName: "RightSuper", label: platform === "win32" ? "Win" : "Super" };
	return [
		{ flag: "ctrlKey", code: "Control", name: "Control", rightName: "RightControl", label: "Ctrl" },
		{ flag: "metaKey", code: "Meta", ...meta },
		{
			flag: "altKey",
			code: "Alt",
			name: "Alt",
			rightName: isMac ? "RightOption" : "RightAlt",
			label: isMac ? "Option" : "Alt",
		},
		{ flag: "shiftKey", code: "Shift", name: "Shift", rightName: "RightShift", label: "Shift" },
	];
};

/** Turns what is pressed on the keyboard into a hotkey. Each key answers one when it completes it. */
export class KeyCapture {
	private readonly modifiers: [Modifier, Modifier, Modifier, Modifier];
	private held: Modifier[] = [];
	/** Which key of a pair went down last. */
	private readonly sides = new Map<string, string>();
	private startedAt: number | null = null;
	/** Known a moment after the first key can be pressed. */
	keyLabels: KeyLabels | undefined;
	private globe: "up" | "down" | "combined" = "up";

	constructor(
		private readonly platform: Platform,
		private readonly now: () => number = () => performance.now(),
	) {
		this.modifiers = modifiersOf(platform);
	}

	/** What is down, as it stands on the keys. */
	get labels(): string[] {
		const [control, meta, ...others] = this.modifiers;
		const inOrder = this.platform === "darwin" ? [meta, control, ...others] : this.modifiers;
		const labels = inOrder.filter((modifier) => this.held.includes(modifier)).map(({ label }) => label);
		return this.isGlobeDown ? [...labels, "Fn"] : labels;
	}
	get isGlobeDown(): boolean {
		return this.globe !== "up";
	}

	reset(): void {
		this._clearChord();
		this.globe = "up";
	}

	keyDown(key: PressedKey): HotkeyString | null {
		this.held = this.modifiers.filter(({ flag }) => key[flag]);
		const modifier = this._modifierOf(key.code);
		if (modifier) this.sides.set(modifier.code, key.code);
		this.startedAt ??= this.now();
		const name = keyName(key.code, this.keyLabels);
		if (!name) return null;
		this.startedAt = null;
		return this._complete([...this.held.map((held) => held.name), name]);
	}

	keyUp(key: PressedKey): HotkeyString | null {
		const isChord =
			this._modifierOf(key.code) !== undefined &&
			this.startedAt !== null &&
			this.now() - this.startedAt >= CHORD_MS;
		const [first, ...others] = this.held;
		const isRight = first && this.sides.get(first.code) === `${first.code}Right`;
		let hotkey: HotkeyString | null = null;
		if (isChord && others.length > 0) hotkey = this._complete(this.held.map(({ name }) => name));
		else if (isChord && isRight) hotkey = this._complete([first.rightName]);
		if (!hotkey) this._clearChord();
		return hotkey;
	}

	globeDown(): void {
		this.globe = "down";
	}
	globeUp(): HotkeyString | null {
		const isAlone = this.globe === "down";
		this.globe = "up";
		return isAlone ? "GLOBE" : null;
	}

	private _complete(parts: string[]): HotkeyString {
		if (this.globe === "up") return parts.join("+");
		this.globe = "combined"; // its release adds nothing
		return ["Fn", ...parts].join("+");
	}
	private _modifierOf(code: string): Modifier | undefined {
		return this.modifiers.find((modifier) =>
			[`${modifier.code}Left`, `${modifier.code}Right`].includes(code),
		);
	}
	private _clearChord(): void {
		this.held = [];
		this.sides.clear();
		this.startedAt = null;
	}
}
