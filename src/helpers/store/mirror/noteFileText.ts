import type { NoteItem } from "#types/store.ts";
import { fileTitle } from "#utils/notes/fileTitle.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { formatMd, fromMarkdown, type SpeakerLabels } from "#utils/transcript/transcriptFormatter.ts";

const MAX_SLUG_LENGTH = 60;
const slug = (title: string | null | undefined): string =>
	fileTitle(title)
		.trim()
		.replace(/\s+/g, "-")
		.toLowerCase()
		.slice(0, MAX_SLUG_LENGTH)
		.replace(/[\uD800-\uDBFF]$/, ""); // half a character

type Named = Pick<NoteItem, "id"> & { title?: string | null };
/** With the time when the note was made, where another note's file has the plain name. */
const fileName = ({ id, title }: Named, madeAt = ""): string =>
	[id, slug(title), ...(madeAt ? [madeAt.replace(/\D/g, "")] : [])].join("-");
export const noteFileName = (note: Named, madeAt?: string): string => `${fileName(note, madeAt)}.md`;
export const transcriptFileName = (note: Named, madeAt?: string): string =>
	`${fileName(note, madeAt)}-transcript.md`;

/**
 * Other programs read these lines: a title must not be able to add some of its own, nor a picture where they are shown as
 * Markdown.
 */
function quoted(value: string): string {
	if (value !== "" && !/[:#{}[\],&*?|<>!%@`"'\r\n]/.test(value)) return value;
	const escaped = value.replace(/[\\"]/g, "\\$&").replace(/\r\n?|\n/g, "\\n");
	return `"${escaped.replace(/!(?=\[)/g, "\\x21").replace(/<(?=[a-z])/gi, "\\x3c")}"`;
}

/** What a file calls its note in its first lines. Null: it isn't written as ours are. */
export function titleIn(start: string): string | null {
	const heading = /^# ([^\n]*)/.exec(start)?.[1];
	if (heading !== undefined) return fromMarkdown(heading);
	const value = /^title: ([^\n]*)/m.exec(start)?.[1];
	if (!value?.startsWith('"')) return value ?? null;
	return value
		.slice(1)
		.replace(/"$/, "")
		.replace(/\\(?:x(..)|(.))/g, (_escaped, code, sign) =>
			code ? String.fromCharCode(Number.parseInt(code, 16)) : sign === "n" ? "\n" : sign,
		);
}

const frontMatter = (note: NoteItem, folderName: string, parentFile: string | null): string =>
	[
		"---",
		`id: ${note.id}`,
		`title: ${quoted(note.title ?? "")}`,
		`type: ${note.note_type || "personal"}`,
		`folder: ${quoted(folderName)}`,
		...(parentFile ? [`parent: ${quoted(parentFile)}`] : []),
		`created: ${note.created_at ?? new Date().toISOString()}`,
		`updated: ${note.updated_at ?? new Date().toISOString()}`,
		"---",
		"",
		"",
	].join("\n");

export function noteFileText(note: NoteItem, folderName: string, parentTitle: string | null): string {
	const parent = note.parent_note_id && noteFileName({ id: note.parent_note_id, title: parentTitle });
	return frontMatter(note, folderName, parent || null) + (note.content ?? "");
}

export function transcriptFileText(note: NoteItem, folderName: string, labels: SpeakerLabels): string {
	const transcript = (note.transcript ?? "").trim();
	const segments = parseTranscriptSegments(transcript);
	if (segments.length > 0) return formatMd(note, segments, labels);
	const parent = note.parent_note_id ? `${note.parent_note_id}.md` : null;
	return `${frontMatter(note, folderName, parent)}${transcript}\n`;
}
