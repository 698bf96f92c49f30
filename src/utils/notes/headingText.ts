/** The words of a heading, or of a list's point, that a model has written, without its signs of Markdown. */
export const headingText = (line: string): string =>
	line
		.replace(/^\s*(?:#{1,6}|[-*+•])\s+/, "")
		.replace(/(\*\*|__|`)(?=\S)(.*?\S)\1/g, "$2")
		.trim();
