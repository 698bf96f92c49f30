export type PasteKeys = "shift+Insert" | "ctrl+shift+v" | "ctrl+v";

export interface LinuxPasteTarget {
	/** Of the X server. */
	windowId: number | null;
	inTerminal: boolean;
	pasteKeys: PasteKeys;
	/** Konsole drops the keystrokes that our own program sends to an X server. */
	skipsFastPaste: boolean;
}

/** Parts of a window's class or of its program's name. "st" counts only as a word: "steam" is no terminal. */
const TERMINAL =
	/konsole|gnome-terminal|terminal|kitty|alacritty|terminator|xterm|urxvt|rxvt|tilix|terminology|wezterm|foot|\bst\b|yakuake|ghostty|guake|tilda|hyper|tabby|sakura|warp|termius|waveterm|kgx|org\.gnome\.console|ptyxis|cosmicterm|mlterm|blackbox|cool-retro-term/;
/** To these, Ctrl+V or Ctrl+Shift+V is a control character to type. */
const INSERTS_ONLY = /konsole|emacs|\b(u?xterm|u?rxvt|gvim)/;

/** `signals` are the class of the focused window and the name of its program, as far as they are known. */
export function chooseLinuxPasteTarget(
	{ signals, windowId }: { signals: readonly string[]; windowId: number | null },
	{ isWayland }: { isWayland: boolean },
): LinuxPasteTarget {
	const matches = (names: RegExp) => signals.some((signal) => names.test(signal.toLowerCase()));
	const inTerminal = matches(TERMINAL);
	// Wayland tells little of other programs; Shift+Insert is right for terminals and the others alike.
	const usesInsert = matches(INSERTS_ONLY) || (isWayland && signals.length === 0);
	return {
		windowId,
		inTerminal,
		pasteKeys: usesInsert ? "shift+Insert" : inTerminal ? "ctrl+shift+v" : "ctrl+v",
		skipsFastPaste: !isWayland && matches(/konsole/),
	};
}
