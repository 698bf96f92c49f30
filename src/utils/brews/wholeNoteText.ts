import type { NoteBrew, NoteItem } from "#types/store.ts";
import { BREW_CHIP_RE, findBrewChipsInContent } from "./brewChipMarkdown.ts";

/**
 * A note as it leaves for a file or another service: each chip gives way to the summary that it stands for. Older notes
 * have a summary without a chip, which comes first.
 */
export function wholeNoteText(
	{ content, enhanced_content }: Pick<NoteItem, "content" | "enhanced_content">,
	brews: readonly Pick<NoteBrew, "id" | "content">[],
): string {
	const summaries = new Map(brews.map((brew) => [brew.id, brew.content]));
	const hasChip = findBrewChipsInContent(content).some(({ brewId }) => summaries.has(brewId));
	const text = (content ?? "").replace(BREW_CHIP_RE, (_chip, id) => summaries.get(Number(id)) ?? "");
	const summary = hasChip ? "" : (brews[0]?.content ?? enhanced_content ?? "");
	return summary.trim() && text.trim() ? `${summary}\n\n${text}` : summary || text;
}
