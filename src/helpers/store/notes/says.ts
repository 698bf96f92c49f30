import { isSegmentForm } from "#utils/transcript/storedTranscript.ts";

/**
 * For SQL: whether a text has any of the words, one a line, in capitals or not. LIKE would go through each text once for
 * each word, and knows the capitals of English letters alone.
 */
export function createSays(): (text: unknown, words: unknown) => 0 | 1 {
	let current: { words: unknown; anywhere: RegExp; spoken: RegExp } | undefined;
	return (text, words) => {
		if (typeof text !== "string") return 0;
		if (current?.words !== words) current = { words, ...patternsOf(String(words)) };
		const isFound = current!.anywhere.test(text) && (!isSegmentForm(text) || current!.spoken.test(text));
		return isFound ? 1 : 0;
	};
}

/** Lines of a transcript are stored with names such as "speaker" around them, which nobody has said. */
function patternsOf(words: string) {
	const any = words
		.split("\n")
		.map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"))
		.join("|");
	return {
		anywhere: new RegExp(any, "iu"),
		spoken: new RegExp(`(?:${any})(?!\\w*")|(?<!"\\w*)(?:${any})|(?<="text":"\\w*)(?:${any})`, "iu"),
	};
}
