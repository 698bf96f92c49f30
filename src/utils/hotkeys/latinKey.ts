/** The sign of a key press; where the keyboard writes another script, the one that shortcuts know at its place. */
export const latinKey = ({ key, code }: { key: string; code: string }): string =>
	key.charCodeAt(0) < 128 ? key : code === "Comma" ? "," : code.replace("Key", "").toLowerCase();
