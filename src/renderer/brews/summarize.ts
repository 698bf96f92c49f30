import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { ActionItem, NoteItem, TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { buildTranscriptBlock } from "#utils/brews/input/buildTranscriptBlock.ts";
import { readRecording } from "#utils/brews/input/readRecording.ts";
import { makeNoteSourceHash } from "#utils/brews/noteSourceHash.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { appendDictionarySuffix } from "#utils/reasoning/prompts.ts";
import { withRecordingIds } from "#utils/transcript/noteTranscript.ts";
import { hasSides } from "#utils/transcript/speakerIdentity.ts";
import {
	existingSegmentsFromNoteTranscript,
	legacyPlainTextSegments,
} from "#utils/transcript/storedTranscript.ts";
import { cancelAction, listAsked, runBackgroundAction, useActionProcessingStore } from "./brews.ts";
import { flushBrewEdits } from "./noteBrews.ts";
import { getActionDisplayName } from "./tasks/veskTaskStore.ts";

/** Names are spelled as the user does, said in the language of the interface. */
export function dictionaryOf({ customDictionary, uiLanguage }: ReturnType<typeof getSettings>) {
	const applyDictionary = (prompt: string, words?: readonly string[]) =>
		appendDictionarySuffix(prompt, words, uiLanguage);
	return { customDictionary, applyDictionary };
}

/** What a summary of the whole note reads. */
export function readNote({ content, transcript }: Pick<NoteItem, "content" | "transcript">) {
	const { transcriptBlock, isMeetingNote } = buildTranscriptBlock(transcript);
	return { rawContent: stripBrewChipsFromContent(content), transcriptBlock, isMeetingNote };
}

/** Without it the summary reads less. */
async function historyOf(noteId: number) {
	await flushBrewEdits();
	const [priorBrews, chatMessages] = await Promise.all([
		bridge.getBrewsForNote(noteId).catch(() => []),
		bridge.getChatContextForNote(noteId).catch(() => []),
	]);
	return { priorBrews, chatMessages, settings: getSettings(), ...dictionaryOf(getSettings()) };
}

/** The summary is called like the task that was chosen. */
const asShown = (action: ActionItem): ActionItem => ({ ...action, name: getActionDisplayName(action) });

export async function summarizeNote(note: NoteItem, action: ActionItem): Promise<void> {
	const { id: noteId, transcript, brew_context_mode: noteMode } = note;
	const read = readNote(note);
	if (!read.rawContent && !read.transcriptBlock) return;
	const contentHash = makeNoteSourceHash(read.rawContent, transcript);
	const recordings = await bridge.getTranscriptionsForNote(noteId).catch(() => []);
	// Words that have just been recognised may still be on their way into the note
	const words = [
		...existingSegmentsFromNoteTranscript(transcript),
		...legacyPlainTextSegments(read.rawContent),
	];
	const readIds = withRecordingIds(words, recordings).flatMap(({ transcriptionId }) => transcriptionId ?? []);
	runBackgroundAction({
		noteId,
		readIds,
		action: asShown(action),
		contentHash,
		noteMode,
		...read,
		...(await historyOf(noteId)),
	});
}

/** Nothing but the words of that recording. */
export async function summarizeRecording(
	{ id: noteId, brew_context_mode: noteMode }: Pick<NoteItem, "id" | "brew_context_mode">,
	recording: Pick<TranscriptionItem, "id" | "text">,
	action: ActionItem,
	noteLines: readonly TranscriptSegment[],
): Promise<void> {
	const text = readRecording(recording, noteLines);
	if (!text) return;
	runBackgroundAction({
		noteId,
		transcriptionId: recording.id,
		readIds: [recording.id],
		action: asShown(action),
		contentHash: makeNoteSourceHash("", text),
		noteMode,
		isMeetingNote: hasSides(noteLines),
		rawContent: "",
		transcriptBlock: `## Recording Transcript\n${text}`,
		...(await historyOf(noteId)),
	});
}

type Asked = ReturnType<typeof listAsked>[number];
/** With the words that the note has by now. A recording's own summary follows it into another one. */
async function askAgain({ noteId: askedIn, transcriptionId, actionId }: Asked): Promise<void> {
	const asked = transcriptionId === undefined ? null : await bridge.getTranscriptionById(transcriptionId);
	const noteId = asked?.note_id ?? askedIn;
	const [note, action] = await Promise.all([bridge.getNote(noteId), bridge.getAction(actionId)]);
	if (!note || note.deleted_at || !action) return;
	if (transcriptionId === undefined) return summarizeNote(note, action);
	const recordings = await bridge.getTranscriptionsForNote(noteId);
	const recording = recordings.find(({ id }) => id === transcriptionId);
	const lines = withRecordingIds(existingSegmentsFromNoteTranscript(note.transcript), recordings);
	if (recording) await summarizeRecording(note, recording, action, lines);
}
/** Those that are being written of a note have read what was just struck out or moved away there. */
export async function summarizeAnew(noteId: number): Promise<void> {
	for (const asked of listAsked().filter((one) => one.noteId === noteId)) {
		cancelAction(noteId, asked.transcriptionId);
		await askAgain(asked);
	}
}

const ASKED_KEY = "summaries.asked";
/** Those that the end of the application, or of its window, has broken off. */
async function takeUpAsked(): Promise<void> {
	const asked = JSON.parse(localStorage.getItem(ASKED_KEY) ?? "[]") as Asked[];
	const stop = useActionProcessingStore.subscribe(() => {
		inBackground(logger, "Remembering summaries", async () =>
			localStorage.setItem(ASKED_KEY, JSON.stringify(listAsked())),
		);
	});
	onPageLeft(stop); // what fails now is only broken off
	for (const one of asked) await askAgain(one);
}
inBackground(logger, "Taking up summaries", takeUpAsked);
