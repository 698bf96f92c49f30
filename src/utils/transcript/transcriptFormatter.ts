import type { NoteItem } from "#types/store.ts";
import type { StoredSegment } from "#types/transcript.ts";
import { partTexts } from "#utils/insertion/partTexts.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { joinedSeconds, type RecordedSound } from "./elapsed.ts";
import { parseParticipants } from "./participants.ts";
import { isOwnerSpeaker } from "./speakerIdentity.ts";

type ExportedNote = Pick<NoteItem, "title" | "created_at" | "participants">;
export interface SpeakerLabels {
	/** What people called the speakers of this note, by speaker id. */
	names: ReadonlyMap<string, string>;
	/** "Speaker 3" in the language of the interface. */
	numbered(number: number): string;
	/** Times are told as the player of the first one tells them. */
	recordings?: readonly RecordedSound[];
}

interface ExportLine {
	/** Since the first recording began, without the time between them; of the last piece that was joined. */
	seconds: number;
	/** The same by the clock, in milliseconds. NaN: nobody knows. */
	saidAt: number;
	speaker?: string;
	label: string | null;
	text: string;
}
/** Pieces of one speaker that follow each other faster are one line, but not what was dictated into the note later. */
const JOIN_SECONDS = 2;

function exportLines(segments: readonly StoredSegment[], labels: SpeakerLabels): ExportLine[] {
	const elapsed = joinedSeconds(segments, labels.recordings ?? []);
	const lines: ExportLine[] = [];
	let before = "";
	for (const [index, segment] of segments.entries()) {
		const text = (segment.text ?? "").trim();
		if (!text) continue;
		const last = lines.at(-1);
		// What was dictated into the note later may have no time.
		const seconds = elapsed[index] ?? last?.seconds ?? 0;
		const saidAt = segment.timestamp ?? Number.NaN;
		const pause = (saidAt - (last?.saidAt ?? Number.NaN)) / 1000;
		const label = labelOf(segment, labels);
		// Lines without a speaker may be of different people, so they never join.
		const isSameSpeaker = last?.speaker === (segment.speaker ?? "") && last.label === label;
		if (last && isSameSpeaker && pause >= 0 && pause < JOIN_SECONDS) {
			last.text += partTexts(before, text);
			Object.assign(last, { seconds, saidAt });
		} else lines.push({ seconds, saidAt, speaker: segment.speaker, label, text });
		before = text;
	}
	return lines;
}

/** Null: the owner, or nobody knows. */
export function labelOf(segment: StoredSegment, { names, numbered }: SpeakerLabels): string | null {
	const { speakerName, speakerIsPlaceholder } = segment;
	const speaker = segment.speaker ?? "";
	if (speakerName && speakerIsPlaceholder !== true) return speakerName;
	const name = names.get(speaker);
	if (name) return name;
	if (isOwnerSpeaker(segment)) return null;
	const number = Number.parseInt(speaker.replace("speaker_", ""), 10);
	return Number.isNaN(number) ? null : numbered(number + 1);
}

const padded = (value: number, digits = 2) => String(value).padStart(digits, "0");
const clock = (seconds: number): string =>
	[seconds / 3600, (seconds / 60) % 60, seconds % 60].map((part) => padded(Math.floor(part))).join(":");
function subtitleClock(seconds: number): string {
	const milliseconds = Math.round(seconds * 1000);
	return `${clock(milliseconds / 1000)},${padded(milliseconds % 1000, 3)}`;
}

const LAST_SUBTITLE_SECONDS = 3;
const subtitleEnd = (start: number, next = 0): number =>
	next > start ? next : start + LAST_SUBTITLE_SECONDS;

const titleOf = (note: ExportedNote) => note.title || "Untitled";
function dateOf(note: ExportedNote): string {
	const created = parseStoreTime(note.created_at);
	const date = created.toLocaleDateString(undefined, { year: "numeric", month: "long", day: "numeric" });
	return `${date} ${created.toLocaleTimeString(undefined, { hour: "2-digit", minute: "2-digit" })}`;
}
const participantsOf = ({ participants }: ExportedNote): string[] =>
	parseParticipants(participants).flatMap((person) => person.displayName || person.email || []);

export function formatTxt(
	note: ExportedNote,
	segments: readonly StoredSegment[],
	labels: SpeakerLabels,
): string {
	const participants = participantsOf(note);
	const lines = exportLines(segments, labels).flatMap(({ seconds, label, text }) => [
		`[${clock(seconds)}]${label ? ` ${label}:` : ""}`,
		text,
		"",
	]);
	return [
		titleOf(note),
		dateOf(note),
		...(participants.length > 0 ? [`Participants: ${participants.join(", ")}`] : []),
		"",
		"─".repeat(34),
		"",
		...lines,
	].join("\n");
}

export function formatSrt(segments: readonly StoredSegment[], labels: SpeakerLabels): string {
	return exportLines(segments, labels)
		.flatMap(({ seconds, label, text }, index, lines) => [
			String(index + 1),
			`${subtitleClock(seconds)} --> ${subtitleClock(subtitleEnd(seconds, lines[index + 1]?.seconds))}`,
			label ? `${label}: ${text}` : text,
			"",
		])
		.join("\n");
}

/**
 * Titles and names may come from somebody's invitation. A picture among them would tell its server who reads this, as soon as
 * another program shows it, and a line break would begin a heading.
 */
const asMarkdown = (text: string): string => text.replace(/\s*[\r\n]+\s*/g, " ").replace(/[\\[<]/g, "\\$&");
export const fromMarkdown = (text: string): string => text.replace(/\\([\\[<])/g, "$1");

export function formatMd(
	note: ExportedNote,
	segments: readonly StoredSegment[],
	labels: SpeakerLabels,
): string {
	const participants = participantsOf(note);
	const lines = exportLines(segments, labels).flatMap(({ seconds, label, text }) => [
		`${label ? `**${asMarkdown(label)}** ` : ""}\`${clock(seconds)}\``,
		text,
		"",
	]);
	return [
		`# ${asMarkdown(titleOf(note))}`,
		"",
		`**Date:** ${dateOf(note)}`,
		...(participants.length > 0 ? [`**Participants:** ${asMarkdown(participants.join(", "))}`] : []),
		"",
		"---",
		"",
		...lines,
	].join("\n");
}

export function formatJson(
	note: ExportedNote,
	segments: readonly StoredSegment[],
	labels: SpeakerLabels,
): string {
	const lines = exportLines(segments, labels);
	const speakers = [...new Set(lines.flatMap(({ label }) => label ?? []))];
	const metadata = {
		title: titleOf(note),
		date: dateOf(note),
		duration_seconds: Math.round(lines.at(-1)?.seconds ?? 0),
		speaker_count: speakers.length,
		segment_count: lines.length,
	};
	const exported = lines.map(({ label, seconds, text }) => ({ speaker: label, timestamp: seconds, text }));
	return JSON.stringify({ metadata, speakers, segments: exported }, null, 2);
}
