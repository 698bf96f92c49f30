/*
 * Takes one audio file through transcription into a note and publishes each stage in a store that
 * the screens read. transcribe makes a note and, where recordings are kept, a row with the sound.
 * It then asks the engine, and keepText writes the words to the row first and to the note second.
 * A failure ends in the error stage, from which transcribe can be called again with the same
 * records. Bridge, settings, note writer and title maker are handed to createUpload; the upload at
 * the end of the module is bound to the window's own.
 */
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { withSessionRefresh } from "#renderer/account/withSessionRefresh.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { findSummaryModel } from "#renderer/brews/summaryModel.ts";
import { getCurrentTranscriptionSettings } from "#renderer/dictation/routes/transcriptionSettings.ts";
import { noteSaveStatusStore } from "#renderer/editor/noteSaveStatusStore.ts";
import { changeNote } from "#renderer/notes/openNote.ts";
import { buildModelErrorMessage } from "#renderer/reasoning/modelErrorToast.tsx";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { NoteItem } from "#types/store.ts";
import { firstWords, fitUpload, titleOfFile } from "#utils/activity/uploadRules.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { generateTitle } from "#utils/notes/generateTitle.ts";
import {
	NO_SPEECH_CODE,
	normalizeProviderSttResult,
	type SttNormalizedResult,
} from "#utils/speech/normalizeSttResult.ts";
import { engineOf, whoHears } from "#utils/speech/whoHears.ts";

export interface UploadFile {
	name: string;
	path: string;
	sizeBytes: number;
}
/**
 * A null noteId means that no note could be made. A null rowId means that there is no row to write
 * to: recordings aren't kept, making it failed, or dropUnkept has let go of it.
 */
interface UploadRecords {
	noteId: number | null;
	rowId: number | null;
}
type Heard = Extract<SttNormalizedResult, { success: true }>;
interface Parts {
	completed: number;
	total: number;
}
/**
 * Each stage carries what its screen shows. The file is in all of them but idle, which lets a
 * retry start from the error stage.
 */
export type UploadState =
	| { stage: "idle" }
	| { stage: "selected"; file: UploadFile }
	| { stage: "transcribing"; file: UploadFile; percent: number; parts: Parts | null }
	| { stage: "complete"; file: UploadFile; noteId: number | null; text: string; isIncomplete: boolean }
	| { stage: "error"; file: UploadFile; message: string };

type UploadBridge = Pick<
	AppBridge,
	| "getFileSize"
	| "saveNote"
	| "createPendingTranscription"
	| "saveTranscriptionAudioFromPath"
	| "saveTranscription"
	| "finalizeTranscription"
	| "deleteTranscription"
	| "linkTranscriptionToNote"
	| "transcribeAudioFile"
	| "transcribeAudioFileCloud"
	| "transcribeAudioFileByok"
	| "onUploadTranscriptionProgress"
>;
interface UploadNeeds {
	main: UploadBridge;
	settings: () => SettingsValues;
	/** Beside what is being typed into the note. Answers whether it is still there; rejects when it can't be stored. */
	changeNote: (
		noteId: number,
		change: (note: NoteItem) => { title?: string; content?: string },
	) => Promise<boolean>;
	/** Empty without a model, or when it has none. */
	makeTitle: (text: string) => Promise<string>;
}

/** Until the first part is done, and where there are no parts, nobody knows how far it is: the bar slows down towards this. */
const ALMOST_DONE = 90;
/**
 * Twice a second the bar gains between 0 and 6, on average 3, so the way from 0 to 90 takes about
 * 30 steps or 15 seconds.
 */
const STEP_MS = 500;
const MAX_STEP = 6;

/** One file on its way into a note. The work goes on when its screen is left. */
export function createUpload({ main, settings, changeNote, makeTitle }: UploadNeeds) {
	const store = createStore<UploadState>(() => ({ stage: "idle" }));
	// true replaces the state instead of merging, so nothing of the former stage, such as parts or
	// message, is left over.
	const show = (state: UploadState) => store.setState(state, true);

	/** Where the words of the latest file go. Whoever tries again goes on there. */
	let latest: { file: UploadFile; records: UploadRecords } | null = null;

	/** Whatever fails here, the words still find a note. */
	async function createRecords(file: UploadFile): Promise<UploadRecords> {
		const { dataRetentionEnabled } = settings();
		// Filled one after the other, so a failure halfway keeps what was reached: if copying the
		// sound fails, both ids are still returned.
		let [noteId, rowId]: [number | null, number | null] = [null, null];
		try {
			// The note comes first because the row is created with its id. It is empty for now and
			// named after the file, and keepText later knows an untouched title by that.
			const saved = await main.saveNote(titleOfFile(file.name), "", "upload", file.name);
			if (saved.success) noteId = saved.note.id;
			if (dataRetentionEnabled) rowId = (await main.createPendingTranscription({ noteId })).id;
			if (rowId) await main.saveTranscriptionAudioFromPath(rowId, file.path, rowEngineOf(settings()));
		} catch (error) {
			logger.warn("An upload has no record yet", { error: errorMessage(error) }, "transcription");
		}
		return { noteId, rowId };
	}

	// Returns the note that took the words and the title made from them, and rejects when no note
	// can take them. rawText is the uncut text where something was cut, else the same as text.
	async function keepText(
		file: UploadFile,
		{ text, uncutText: rawText = text }: Heard,
		records: UploadRecords,
	) {
		const { rowId } = records;
		// The row first: from here on the words are safe.
		const row = rowId
			? (await main.finalizeTranscription(rowId, { text, rawText, status: "completed" })).transcription
			: null;
		const title = firstWords(text);
		let { noteId } = records;
		// Says whether the sound already has a row. It turns false below when that row was deleted
		// together with its note.
		let hasRecording = rowId !== null;
		// Works on the note as it is at that moment, not as it was created: "Typed" becomes
		// "Typed", an empty line and the words. The title changes while it is still the file's;
		// otherwise false is spread, which adds nothing.
		const addTo = (id: number) =>
			changeNote(id, (note) => ({
				content: note.content.trim() ? `${note.content}\n\n${text}` : text,
				...(note.title === titleOfFile(file.name) && { title }),
			}));
		// No id and an answer of false both lead to a new note. A rejection passes through to
		// transcribe instead, with the words already in the row if there is one.
		if (!noteId || !(await addTo(noteId))) {
			const saved = await main.saveNote(title, text, "upload", file.name);
			if (!saved.success) throw new Error(saved.error);
			noteId = saved.note.id;
			// The row still points to the lost note, so a living one is linked to the new note.
			if (row && !row.deleted_at) await main.linkTranscriptionToNote(row.id, noteId);
			else hasRecording = false; // it went with the other note
		}
		// Without a row for the sound a new one is made, if recordings are kept by now. With one,
		// the setting is asked again, as it may have changed since the row was created.
		if (!hasRecording) await keepRecording(file, { text, rawText }, noteId);
		else await dropUnkept(records);
		return { noteId, title };
	}

	/** Whoever has switched off meanwhile that recordings are kept keeps none. */
	async function dropUnkept(records: UploadRecords): Promise<void> {
		const { rowId } = records;
		if (!rowId || settings().dataRetentionEnabled) return;
		// Cleared before the deletion is awaited, so neither the failure path of transcribe nor a
		// retry writes to a row that is about to go. This is the same object that latest holds.
		records.rowId = null;
		await main
			.deleteTranscription(rowId)
			.catch((error: unknown) => logger.warn("An unwanted recording is still there", error));
	}

	/** Of an upload whose note has no row yet. */
	async function keepRecording(
		{ path }: UploadFile,
		{ text, rawText }: Record<"text" | "rawText", string>,
		noteId: number,
	): Promise<void> {
		if (!settings().dataRetentionEnabled) return;
		// Failures end here in the log: the words are in their note by now, and a rejection would
		// show a finished upload as failed.
		try {
			const engine = rowEngineOf(settings());
			// The row has to exist first, as the sound is stored under its id.
			const { id } = await main.saveTranscription(text, rawText, { noteId, ...engine });
			await main.saveTranscriptionAudioFromPath(id, path, engine);
		} catch (error) {
			logger.warn("An upload's recording isn't kept", { error: errorMessage(error) }, "transcription");
		}
	}

	/** The first words give way to a better title, unless somebody has changed them. */
	async function improveTitle(noteId: number, title: string, text: string): Promise<void> {
		const better = await makeTitle(text);
		// The title is compared within the change, after the wait for the model. A note that
		// somebody named "Mine" doesn't match the first words and keeps its name.
		if (better) await changeNote(noteId, (note) => (note.title === title ? { title: better } : {}));
	}

	async function transcribe(): Promise<void> {
		const state = store.getState();
		// A call during the transcription or after it does nothing. No await lies between this
		// check and the new stage, so two quick clicks can't both get through.
		if (state.stage !== "selected" && state.stage !== "error") return;
		const { file } = state;
		show({ stage: "transcribing", file, percent: 0, parts: null });
		// Asked before createRecords, so an unreadable file leaves no empty note. Just 0 ends the
		// attempt; when the question itself fails, null lets the work go on.
		if ((await main.getFileSize(file.path).catch(() => null)) === 0)
			return show({ stage: "error", file, message: i18n.t("notes.upload.unreadable") });
		const stopProgress = followProgress(file);
		// Compared by identity: a retry has the same file object and goes on with its note and
		// row, while a newly selected file gets records of its own.
		const records = latest?.file === file ? latest.records : await createRecords(file);
		// Remembered just when there is a note, so after a failed start the next attempt tries to
		// create the records again.
		latest = records.noteId ? { file, records } : null;
		// Tells the catch block how far the work got: empty until the engine's words are there,
		// filled when what failed was keeping them.
		let text = "";
		try {
			const answer = await recognise(file.path, main, settings());
			const heard = normalizeProviderSttResult(answer, {
				truncateRunaway: settings().removeTranscriptionLoops,
			});
			// The code travels on the error, where describe uses it to tell silence from other
			// failures.
			if (!heard.success) throw Object.assign(new Error(heard.message), { code: heard.code });
			text = heard.text;
			const { noteId, title } = await keepText(file, heard, records);
			const hasGaps = "incomplete" in answer && answer.incomplete === true;
			// Words are missing either when the engine says so or when a loop was cut out of its
			// answer.
			const isIncomplete = hasGaps || heard.loopTruncated !== undefined;
			show({ stage: "complete", file, noteId, text, isIncomplete });
			// Started after the complete stage and not awaited, so a slow model doesn't hold up
			// the result.
			inBackground(logger, "Finding an upload's title", improveTitle(noteId, title, text));
		} catch (error) {
			// Shown before the row is written, so the message doesn't wait for the database.
			show({ stage: "error", file, message: describe(error) });
			const [errorText, code] = [errorMessage(error), errorCode(error)];
			// May set rowId to null, so this has to come before the check below; a deleted row
			// gets no outcome.
			if (!text) await dropUnkept(records);
			// With text, the words were heard, and a row that holds them as completed mustn't be
			// turned into a failed one.
			if (records.rowId && !text)
				await main
					.finalizeTranscription(records.rowId, {
						status: "failed",
						errorMessage: errorText,
						errorCode: code,
					})
					.catch((failure: unknown) => logger.warn("A failed upload isn't written down", failure));
		} finally {
			// Runs after success and failure alike, so no timer or listener outlives the attempt.
			stopProgress();
		}
	}

	function followProgress({ sizeBytes }: UploadFile): () => void {
		// Both sources of progress go through here. A tick or report that comes late finds another
		// stage and is dropped, so it can't bring the bar back over a result or an error.
		const move = (next: (percent: number) => { percent: number; parts?: Parts }) => {
			const state = store.getState();
			if (state.stage === "transcribing") show({ ...state, ...next(state.percent) });
		};
		// The size and the route decide whether the file goes in parts; routes other than the
		// account's are measured as "local". With parts the bridge reports real progress, and what
		// it returns ends the listening. Without them the timer below moves the bar.
		if (fitUpload(sizeBytes, whoHears(settings()).route === "account" ? "account" : "local") === "parts") {
			return main.onUploadTranscriptionProgress(({ chunksCompleted: completed, chunksTotal: total }) => {
				// Keeps the division from a total of 0. With 3 of 12 parts done the bar stands at
				// 3 / 12 * 90 = 22.5, and with all 12 at 90, as the words still have to be kept.
				if (total > 0)
					move(() => ({ percent: (completed / total) * ALMOST_DONE, parts: { completed, total } }));
			});
		}
		const timer = setInterval(
			() => move((percent) => ({ percent: Math.min(ALMOST_DONE, percent + Math.random() * MAX_STEP) })),
			STEP_MS,
		);
		return () => clearInterval(timer);
	}

	return {
		store,
		select: (file: UploadFile) => show({ stage: "selected", file }),
		reset: () => show({ stage: "idle" }),
		transcribe,
	};
}

/** For the recording's row. */
function rowEngineOf(settings: SettingsValues): { provider: string; model: string } {
	const hearer = whoHears(settings);
	// On this computer the row names the engine itself and not just "local".
	const provider = hearer.provider === "local" ? engineOf(hearer) : hearer.provider;
	return { provider, model: hearer.route === "account" ? "cloud" : hearer.model };
}

/**
 * An own key sends the snapshot of the transcription settings along, the account goes through
 * withSessionRefresh, and the remaining routes end at transcribeAudioFile. The caller normalizes
 * the answers, whose shapes differ.
 */
function recognise(path: string, main: UploadBridge, settings: SettingsValues) {
	const snapshot = getCurrentTranscriptionSettings();
	const hearer = whoHears(settings);
	if (hearer.route === "ownKey") return main.transcribeAudioFileByok(path, snapshot);
	if (hearer.route === "account") {
		return withSessionRefresh(async () => {
			const answer = await main.transcribeAudioFileCloud(path);
			// A failure with a code is thrown further down, so that withSessionRefresh gets to see
			// the code. One without a code is returned as an ordinary answer.
			if (answer.success || !answer.code) return answer;
			throw Object.assign(new Error(answer.error || "Cloud transcription failed"), { code: answer.code });
		});
	}
	const language = getBaseLanguageCode(settings.preferredLanguage);
	return main.transcribeAudioFile(path, { provider: engineOf(hearer), model: hearer.model, language });
}

/**
 * Silence has its own sentence. Otherwise the first text that isn't empty wins: the one made for
 * model errors, the plain message, then the general sentence.
 */
function describe(error: unknown): string {
	if (errorCode(error) === NO_SPEECH_CODE) return i18n.t("notes.upload.noSpeechDetected");
	const message = errorMessage(error);
	return (
		buildModelErrorMessage({ message }, { withDetail: false }) ||
		message ||
		i18n.t("notes.upload.errorOccurred")
	);
}

// One for each window.
export const upload = createUpload({
	main: bridge,
	settings: getSettings,
	changeNote: async (noteId, change) => {
		// Set from within the change, so it stays false when changeNote doesn't run it. keepText
		// then makes a new note.
		let isThere = false;
		await changeNote(noteId, (note) => {
			isThere = true;
			return change(note);
		});
		// A failed save is read from the editor's status right after the change and becomes a
		// rejection; without it transcribe would show the upload as complete.
		if (noteSaveStatusStore.getState().failed) throw new Error(i18n.t("notes.editor.saveFailed"));
		return isThere;
	},
	makeTitle: async (text) => {
		const { useCleanupModel, autoGenerateNoteTitle } = getSettings();
		const model = findSummaryModel(getSettings());
		// An empty title makes improveTitle leave the first words in place. The cleanup model and
		// automatic titles must both be switched on, and a model must be there to ask.
		if (!useCleanupModel || !autoGenerateNoteTitle || model.isMissing) return "";
		return generateTitle(text, model.ask);
	},
});
