import type { TranscriptSegment } from "#types/transcript.ts";
import { isOwnerSpeaker, OWNER_SPEAKER_ID } from "./speakerIdentity.ts";
import { canonicalizeSpeakerStatus, isTranscriptSpeakerLocked } from "./transcriptSpeakerState.ts";

const SPEAKER_COLOR_SLOTS = 8;

/** What people call the speakers of a note, by speaker id. */
type Names = Readonly<Record<string, string>>;
/** Of speakers that nobody has named in this note: the name that all their lines have brought along from another. */
export function namesInLines(lines: readonly TranscriptSegment[]): Names {
	const names = new Map<string, string | undefined>();
	for (const line of lines) {
		const { speaker } = line;
		if (!speaker || isOwnerSpeaker(line)) continue;
		const name = isTranscriptSpeakerLocked(line) ? line.speakerName : undefined;
		names.set(speaker, !names.has(speaker) || names.get(speaker) === name ? name : undefined);
	}
	return Object.fromEntries([...names].flatMap(([speaker, name]) => (name ? [[speaker, name]] : [])));
}
/** Whether its name was given to this line, and not to its speaker. */
export const hasOwnName = (line: TranscriptSegment, names: Names): boolean =>
	Boolean(line.speakerName) &&
	isTranscriptSpeakerLocked(line) &&
	line.speakerName !== names[line.speaker ?? ""];
/** What people call whoever speaks. */
export const givenName = (line: TranscriptSegment, names: Names): string | undefined =>
	hasOwnName(line, names) ? line.speakerName : names[line.speaker ?? ""] || undefined;
export const shownName = (line: TranscriptSegment, names: Names): string | undefined =>
	givenName(line, names) || line.speakerName;

/** Equal for all lines that one speaker says without a break. */
export const speakerGroupKey = (line: TranscriptSegment, names: Names): string =>
	`${line.speaker ?? line.source} ${shownName(line, names) ?? ""}`;

/** Two ids with one name are one person. */
function speakerColorKey(line: TranscriptSegment, names: Names): string {
	const name = shownName(line, names);
	if (name) return `name:${name.toLowerCase()}`;
	return line.speaker ? `id:${line.speaker}` : `src:${line.source}`;
}

/** `you` is the word for the owner in the interface's language, which people also type as a name. */
function isOwnerLine(line: TranscriptSegment, names: Names, you: string): boolean {
	const given = givenName(line, names);
	if (given) return given.trim().toLowerCase() === you.toLowerCase();
	return line.speaker === OWNER_SPEAKER_ID || (!line.speakerName && line.source === "mic");
}

/** Gives each speaker a colour from 1 to 8, in order of appearance; the owner has the interface's own, which is null. */
export function speakerColors(lines: readonly TranscriptSegment[], names: Names, you: string) {
	const slots = new Map<string, number>();
	for (const line of lines) {
		const isOwner = line.speaker === OWNER_SPEAKER_ID || (line.source === "mic" && !line.speaker);
		if (isOwner && !givenName(line, names)) continue;
		const key = speakerColorKey(line, names);
		if (!slots.has(key)) slots.set(key, slots.size % SPEAKER_COLOR_SLOTS);
	}
	return (line: TranscriptSegment): number | null =>
		(line.speaker || line.speakerName || line.source !== "mic") && !isOwnerLine(line, names, you)
			? (slots.get(speakerColorKey(line, names)) ?? 0) + 1
			: null;
}

/** People count from one. */
export const speakerNumber = (speaker: string): number => Number(/speaker_(\d+)/.exec(speaker)?.[1] ?? 0) + 1;

/** How sure a name is. */
export function speakerLabelState(line: TranscriptSegment, given?: string) {
	const status = canonicalizeSpeakerStatus(line);
	if (status) return status;
	if (line.suggestedName && !given) return "suggested";
	if (line.speakerName || given) return "confirmed";
	return line.speakerIsPlaceholder ? "provisional" : null;
}
