const FENCE = /^ {0,3}(`{3,}|~{3,})/;
const LIST_ITEM = /^([-*+]|\d{1,9}[.)])(\s|$)/;
const DEFINITION = /^ {0,3}\[[^\]]+\]:/m;

/**
 * Parts that can be read one by one, so that only the last one changes while a text grows. What might belong together
 * stays together: a list with its blank lines, code, a text whose links are defined elsewhere.
 */
export function splitMarkdown(text: string): string[] {
	if (DEFINITION.test(text)) return [text];
	const parts: string[] = [];
	let start = 0;
	let at = 0;
	let fence = "";
	let isAfterBlank = false;
	let isList = false;
	for (const line of text.split(/(?<=\n)/)) {
		const isBlank = line.trim() === "";
		const isItem = !fence && LIST_ITEM.test(line);
		if (isAfterBlank && !fence && /^\S/.test(line) && !(isList && isItem)) {
			parts.push(text.slice(start, at));
			start = at;
			isList = false;
		}
		isList ||= isItem;
		const [, marks = ""] = FENCE.exec(line) ?? [];
		if (!fence) fence = marks;
		else if (marks.startsWith(fence) && line.trim() === marks) fence = "";
		isAfterBlank = isBlank;
		at += line.length;
	}
	parts.push(text.slice(start));
	return parts;
}
