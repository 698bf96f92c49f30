import { beforeEach, expect, test, vi } from "vitest";
import { createRecognise } from "#helpers/speech/recognise.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperTranscriptionOptions } from "#helpers/speech/whisperManager.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import type { LocalTranscriptionResult } from "#types/engines.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import { serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { Retranscription } from "./retranscription.ts";

const local = { useLocalWhisper: true, whisperModel: "small", preferredLanguage: "pt-BR" };

let store: ReturnType<typeof openTestStore>["store"];
let retranscription: Retranscription;
const whisper =
	vi.fn<(audio: unknown, options?: WhisperTranscriptionOptions) => Promise<LocalTranscriptionResult>>();
const recordingChanged = vi.fn<(recording: TranscriptionItem) => void>();
const noteChanges = {
	changed: vi.fn<(note: NoteItem) => void>(),
	brewRewritten: vi.fn<(note: NoteItem) => void>(),
};
let audio: Uint8Array | null;

beforeEach(() => {
	vi.resetAllMocks();
	store = openTestStore().store;
	audio = new Uint8Array(4);
	whisper.mockResolvedValue({ success: true, text: "new words" });
	const speechSettings = new SpeechSettings(store);
	retranscription = new Retranscription({
		databaseManager: store,
		audioStorageManager: { getAudioPath: () => audio && "1.webm", getAudioBuffer: () => audio },
		recognise: createRecognise({
			whisperManager: { transcribeLocalWhisper: whisper },
			parakeetManager: { transcribeLocalParakeet: () => Promise.reject(new Error("sherpa-onnx not found")) },
			speechSettings,
			speechReadiness: { look: async () => ({ state: "ready" }) },
		}),
		speechSettings,
		broadcast() {},
		recordingChanges: { changed: recordingChanged },
		noteChanges,
		log: { info() {}, warn() {}, error() {} },
	});
});

/** A failed dictation, as the user finds it in the history. */
function failedRecording(noteId?: number) {
	const { id } = store.createPendingTranscription({ noteId });
	store.finalizeTranscription(id, { status: "failed", errorMessage: "No speech detected", errorCode: "X" });
	return id;
}

test("a failed recording is tried again with the engine of now", async () => {
	const id = failedRecording();
	expect(await retranscription.retry(id, local)).toMatchObject({
		success: true,
		transcription: { id, text: "new words", status: "completed", error_message: null, provider: "local" },
	});
	expect(whisper.mock.calls[0]?.[1]).toMatchObject({ model: "small", language: "pt", vadEnabled: true });
	expect(recordingChanged).toHaveBeenCalledWith(expect.objectContaining({ id }));
	expect(noteChanges.changed).not.toHaveBeenCalled();
});

test("the words in the note change along with the recording", async () => {
	const saved = store.saveNote("Talk", "", "personal");
	const noteId = saved.note?.id ?? 0;
	const { id } = store.saveTranscription("old words", null, { noteId });
	const lines = ["first", "old words", "last"].map((text) => ({
		text,
		source: "mic" as const,
		speaker: "you",
	}));
	store.updateNote(noteId, { transcript: serializeTranscriptSegments(lines) });
	const spliced = await retranscription.retry(id, local);
	expect(spliced).toMatchObject({ success: true, note: { id: noteId } });
	for (const told of [noteChanges.changed, noteChanges.brewRewritten])
		expect(told.mock.calls[0]?.[0].transcript).toContain("new words");
	store.updateNote(noteId, { transcript: "something else" });
	expect(await retranscription.retry(id, local)).toMatchObject({ notice: "no_matching_segments" });
});

test("words that can't be stored in the note don't change the recording either", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	const { id } = store.saveTranscription("old words", null, { noteId });
	store.updateNote(noteId, { transcript: "old words" });
	store.db?.exec("CREATE TRIGGER full BEFORE UPDATE ON notes BEGIN SELECT raise(ABORT, 'disk full'); END");
	expect(await retranscription.retry(id, local)).toMatchObject({ success: false, error: "disk full" });
	expect(store.getTranscriptionById(id)?.text).toBe("old words");
});

test("requests for one recording share one job", async () => {
	const id = failedRecording();
	const both = await Promise.all([retranscription.retry(id, local), retranscription.retry(id, local)]);
	expect(both[0]).toEqual(both[1]);
	expect(whisper).toHaveBeenCalledOnce();
});

test("a job that nobody works on doesn't block the recording", async () => {
	const id = failedRecording();
	const orphan = store.createTranscriptionJob({ transcriptionId: id, status: "processing" });
	expect(retranscription.enqueue(id, local)).toMatchObject({ success: true, queued: false });
	expect(store.getTranscriptionJobById(orphan.id)).toMatchObject({
		status: "failed",
		error_message: "Interrupted",
	});
});

test.each([
	["silence", local, { success: false, message: "No audio detected" }, "No speech detected"],
	[
		"Parakeet",
		{ ...local, localTranscriptionProvider: "nvidia" as const },
		{},
		"Speech is ready now", // when somebody looked why it had failed
	],
	["a cloud engine", {}, {}, "Only speech models on this computer"],
])("the recording stays as it was: %s", async (_case, settings, answer, error) => {
	const id = failedRecording();
	const before = store.getTranscriptionById(id);
	whisper.mockResolvedValue({ success: true, ...answer });
	expect(await retranscription.retry(id, settings)).toMatchObject({
		success: false,
		error: expect.stringContaining(error) as string,
	});
	expect(store.getTranscriptionById(id)).toEqual(before);
});

test("without audio there is nothing to try again", async () => {
	audio = null;
	expect(await retranscription.retry(failedRecording(), local)).toEqual({
		success: false,
		error: "Audio file not found",
	});
});
