import { vi } from "vitest";
import { BatchRecordingManager } from "#helpers/meetings/capture/batchRecordingManager.ts";
import { PageRecordings } from "#helpers/meetings/capture/pageRecordings.ts";
import { RecordingRows } from "#helpers/meetings/capture/recordingRows.ts";
import { KeptSessions } from "#helpers/meetings/capture/recoverSessions.ts";
import { SystemAudioPlan } from "#helpers/meetings/capture/systemAudioPlan.ts";
import { RecordingTranscription } from "#helpers/meetings/capture/transcribeRecording.ts";
import type { WithoutEcho } from "#helpers/meetings/capture/withoutEcho.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { Recognise, SpeechAnswer } from "#helpers/speech/recognise.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { createOneOnOneLabels } from "#helpers/transcript/oneOnOne.ts";
import { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import { Retranscription } from "#helpers/transcript/retranscription.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";

export const local: BatchTranscriptionOptions = { provider: "local", localModel: "base" };
/** Level and length of each second tell the two sides apart. */
export const second = (level: number) => bytesOf(new Int16Array(24_000).fill(level));
export const heard = (text: string): SpeechAnswer => ({
	success: true,
	text,
	segments: [{ text, start: 0.25, end: 0.75 }],
});

/** The application's own parts; a next start takes over store and files. */
export function startRecordings(
	{ store } = openTestStore(),
	dataPath = temporaryFolder(),
	{
		withoutEcho = (async (_session, tracks) => [...tracks]) as WithoutEcho,
		/** Otherwise only `say` lets time pass. */
		clock = undefined as (() => number) | undefined,
	} = {},
) {
	const recognise = vi.fn<Recognise>();
	const broadcasting = { broadcastToWindows() {}, broadcastNextTurn() {} };
	const audioStorageManager = new AudioStorageManager(dataPath, silentLog);
	const parts = { databaseManager: store, audioStorageManager, ...broadcasting, log: silentLog };
	const noteChanges = new NoteChanges({
		...parts,
		noteFiles: { async write() {}, async remove() {} },
		vectorIndex: { upsertNote() {}, deleteNote() {} },
	});
	const recordingChanges = new RecordingChanges(parts);
	const speechSettings = new SpeechSettings(store);
	const hub = { ...parts, noteChanges, recordingChanges, recognise, speechSettings };
	const ffmpeg = { toSpeechMp3: () => Promise.reject(new Error("No recording is that large")) };
	const retranscription = new Retranscription({ ...hub, ffmpeg, broadcast() {} });
	const { queue } = retranscription;

	let now = 0;
	const batchRecordings = new BatchRecordingManager({ dataPath, log: silentLog, now: clock ?? (() => now) });
	const recordingRows = new RecordingRows({ ...hub, labelOneOnOne: createOneOnOneLabels(hub) });
	const recordingTranscription = new RecordingTranscription({
		...hub,
		queue,
		files: batchRecordings.files,
		rows: recordingRows,
		withoutEcho,
		againMs: 20,
	});
	const interrupt = vi.fn<(noteId: number | null) => void>();
	const kept = new KeptSessions({
		...hub,
		retranscription,
		batchRecordings,
		recordingTranscription,
		runningRecordings: { interrupt },
		googleCalendarManager: { isRecordedByItself: (eventId) => eventId === "marked" },
	});
	const schedule = vi.fn<(noteId: number) => void>();
	const left: string[] = [];
	const recordings = new PageRecordings({
		...hub,
		batchRecordings,
		recordingTranscription,
		systemAudio: { listen: async () => ({ armed: false }), leave: async (token) => void left.push(token) },
		systemAudioPlan: new SystemAudioPlan({ platform: "win32" } as never),
		autoBrewRunner: { schedule },
		liveCallTranscriber: { beginBatch() {}, markFinishing() {}, endBatch() {} },
	});
	const { page } = fakeShell().windows.create({ width: 1, height: 1 });

	const newNote = () => store.saveNote("Talk", "").note.id;
	const open = (noteId: number, transcriptionOptions = local, more: { isDictation?: boolean } = {}) => {
		const opened = recordings.open(page, { kind: "note", noteId, transcriptionOptions, ...more });
		if (!opened.success) throw new Error(opened.error);
		now = 0;
		return opened;
	};
	const say = (token: string, source: CaptureSource, ...levels: number[]) => {
		now = 0;
		for (const level of levels) {
			now += 1000;
			recordings.write({ token, source, buffer: second(level) });
		}
	};
	const lines = (noteId: number) =>
		parseTranscriptSegments(store.getNote(noteId)?.transcript).map(
			({ speaker = "?", text }) => `${speaker}: ${text}`,
		);
	const rows = (noteId: number) => store.getTranscriptionsForNote(noteId);
	const nextStart = (folder = dataPath) =>
		startRecordings({ store } as ReturnType<typeof openTestStore>, folder);
	return {
		store,
		recognise,
		speechSettings,
		recordingRows,
		retranscription,
		audioStorageManager,
		kept,
		batchRecordings,
		recordings,
		page,
		schedule,
		interrupt,
		left,
		newNote,
		open,
		say,
		lines,
		rows,
		nextStart,
		dataPath,
	};
}
