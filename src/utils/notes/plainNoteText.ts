/** A note's Markdown without its marks, for a text file. Marks are dropped wherever they stand, also inside words. */
export const plainNoteText = (markdown: string | null | undefined): string =>
	(markdown ?? "")
		.replace(/#{1,6}\s+/g, "")
		.replace(/!\[([^\]]*)\]\([^)]*\)/g, "$1")
		.replace(/(?<!\\)\[([^\]]+)\]\([^)]*\)/g, "$1")
		.replace(/<(\w+:\/\/[^\s<>]+)>/g, "$1")
		.replace(/\\([!-/:-@[-`{-~])|[*_~`]+/g, "$1") // an escaped sign is no mark
		.replace(/^>[^\S\n]*/gm, "")
		.trim();
