import type { NoteBrew, NoteItem } from "#types/store.ts";
import { BREW_CHIP_RE, contentHasBrewChip } from "./brewChipMarkdown.ts";
import { isCurrentHashFormat } from "./noteSourceHash.ts";

/**
 * A note as it leaves for a file or another service: each chip gives way to the summary that it stands for. Older notes
 * have a summary that never had a chip, which comes first; one whose chip was removed stays behind.
 */
export function wholeNoteText(
	{ id: noteId, content, enhanced_content }: Pick<NoteItem, "id" | "content" | "enhanced_content">,
	brews: readonly Pick<NoteBrew, "id" | "note_id" | "content" | "source_content_hash">[],
): string {
	const summaries = new Map(brews.map((brew) => [brew.id, brew.content]));
	const own = brews.filter((brew) => brew.note_id === noteId);
	const hasChip = own.some((brew) => contentHasBrewChip(content, brew.id));
	const text = (content ?? "").replace(BREW_CHIP_RE, (_chip, id) => summaries.get(Number(id)) ?? "");
	const older = own.find((brew) => !isCurrentHashFormat(brew.source_content_hash))?.content;
	const summary = (hasChip ? "" : own.length > 0 ? older : enhanced_content) ?? "";
	return summary.trim() && text.trim() ? `${summary}\n\n${text}` : summary || text;
}
