/** The sign of a key press, as shortcuts know it: also with Caps Lock on, or where the keyboard writes another script. */
export const latinKey = ({ key, code }: { key: string; code: string }): string =>
	(key.charCodeAt(0) < 128 ? key : code === "Comma" ? "," : code.replace("Key", "")).toLowerCase();
