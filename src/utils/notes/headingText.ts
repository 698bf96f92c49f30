/** The words of a heading, or of a list's point, that a model has written, without its signs of Markdown. */
export const headingText = (line: string): string =>
	line
		.replace(/^\s*(?:#{1,6}|[-*+•])\s+/, "")
		.replace(/(\*\*|`)(?=\S)(.*?\S)\1/g, "$2")
		.replace(/__(?=\S)(.*?\S)__(?!\.?\w)/g, "$1") // no name of a file
		.trim();
