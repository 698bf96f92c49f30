/*
 * Answers a window's requests about speech recognition on this computer: transcribing dictated
 * sound or an audio file, and checking, downloading, deleting and running the models of two
 * engines. Sound goes to `recognise` together with a speech choice that `chosen` builds from the
 * window's options; dictation also passes through `answer`, which turns known failures into
 * results. Plain questions go straight to a manager, while `downloaded` and `removed` wrap the
 * calls that change which models are there. Starting and stopping the Parakeet server also changes
 * the startup environment, after the server has answered.
 */
import { mkdir, stat } from "node:fs/promises";
import type { diagnostics } from "#bridge/contract/diagnostics.ts";
import type { engines } from "#bridge/contract/engines.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import type { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import type { ReadinessWatch } from "#helpers/speech/readinessWatch.ts";
import type { Recognise } from "#helpers/speech/recognise.ts";
import type { TellProgress } from "#helpers/speech/speechDownload.ts";
import { fileFailure, SpeechFailure } from "#helpers/speech/speechFailure.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type {
	LocalTranscriptionOptions,
	LocalTranscriptionResult,
	SpeechModelDownloadResult,
	SpeechModelResult,
} from "#types/engines.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import type { ShellDialogs, ShellPage, ShellSystem } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { AUDIO_EXTENSIONS } from "#utils/speech/audioType.ts";
import { NO_AUDIO_DETECTED } from "#utils/speech/localSpeechFailures.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import { dictationSignal, dropDictation } from "./dictationSignal.ts";

const done = { success: true } as const;

export interface EnginesNeeds {
	whisperManager: WhisperManager;
	parakeetManager: ParakeetManager;
	speechSettings: SpeechSettings;
	speechReadiness: Pick<ReadinessWatch, "lookForSpeech" | "lookForLanguage" | "watch">;
	recognise: Recognise;
	ffmpeg: Pick<FFmpegUtils, "readAsWav">;
	dialogs: Pick<ShellDialogs, "openFile">;
	environmentManager: Pick<EnvironmentManager, "syncStartupEnv">;
}

/** A window may choose these and nothing else. */
const chosen = (
	engine: LocalTranscriptionProvider | undefined,
	{ model, language, initialPrompt }: LocalTranscriptionOptions = {},
): SpeechChoice => ({ hearer: onThisComputer(engine, model), language, initialPrompt });

/** Answers what the engine answers; a failure that people can do something about is an answer too. */
async function answer(
	page: ShellPage,
	work: Promise<LocalTranscriptionResult>,
): Promise<LocalTranscriptionResult> {
	try {
		// The `await` has to stand inside the `try`: with the bare promise returned, a rejection
		// would pass by the `catch` below.
		const result = await work;
		// Silence is reported twice: as an event to the window that dictated, and in the result,
		// which is returned unchanged.
		if (!result.success && result.message === NO_AUDIO_DETECTED) sendEvent(page, "no-audio-detected");
		return result;
	} catch (error) {
		// A SpeechFailure becomes a result with its code under `error` and its text under
		// `message`. Whatever else was thrown is no known condition and stays a rejection.
		if (!(error instanceof SpeechFailure)) throw error;
		return { success: false, error: error.code, message: error.message };
	}
}

/** The window that asked hears how far it is; all of them see it among the downloads. */
const downloaded = (
	channel: "whisper-download-progress" | "parakeet-download-progress",
	download: (model: string, tell: TellProgress) => Promise<SpeechModelResult>,
) =>
	fromPage(async (page, model: string): Promise<SpeechModelDownloadResult> => {
		const tell: TellProgress = (progress) => sendEvent(page, channel, progress);
		try {
			return await download(model, tell);
		} catch (failure) {
			// A failure without a code of its own gets DOWNLOAD_FAILED, so whoever reads `code`
			// finds one in either case.
			const refusal = { error: errorMessage(failure), code: errorCode(failure) ?? "DOWNLOAD_FAILED" };
			// The same refusal goes out on the progress channel and as the answer: a listener that
			// follows progress alone would otherwise see a download that never ends.
			tell({ type: "error", model, ...refusal });
			return { success: false, ...refusal };
		}
	});

export const enginesHandlers = ({
	whisperManager,
	parakeetManager,
	speechSettings,
	speechReadiness,
	recognise,
	ffmpeg,
	dialogs,
	environmentManager,
}: EnginesNeeds) => {
	// The engine is fixed by the method that was called, not by the options:
	// `transcribeLocalWhisper` gives "whisper", `transcribeLocalParakeet` gives "nvidia".
	// `transcribeAudioFile` differs, it reads the provider from its options.
	const dictated = (engine: LocalTranscriptionProvider) =>
		fromPage((page, audio: Uint8Array, options?: LocalTranscriptionOptions) => {
			const signal = dictationSignal(page);
			return answer(page, recognise(audio, chosen(engine, options), { context: "dictation", signal }));
		});
	/** It may have been the one in use. */
	const removed = <T>(work: Promise<T>) => work.finally(() => speechReadiness.watch());
	return {
		getSpeechReadiness: () => speechReadiness.lookForSpeech(),
		getLanguageReadiness: () => speechReadiness.lookForLanguage(),

		transcribeLocalWhisper: dictated("whisper"),
		cancelLocalTranscription: fromPage(dropDictation),
		checkWhisperInstallation: () => whisperManager.checkWhisperInstallation(),
		downloadWhisperModel: downloaded("whisper-download-progress", (...task) =>
			whisperManager.downloadWhisperModel(...task),
		),
		checkModelStatus: (model) => whisperManager.checkModelStatus(model),
		listWhisperModels: () => whisperManager.listWhisperModels(),
		// `removed` calls `watch()` after a failed deletion too, since some files may be gone by
		// then. The manager's result or rejection passes through unchanged.
		deleteWhisperModel: (model) => removed(whisperManager.deleteWhisperModel(model)),
		deleteAllWhisperModels: () => removed(whisperManager.deleteAllWhisperModels()),
		cancelWhisperDownload: () => whisperManager.cancelDownload(),
		checkFFmpegAvailability: () => whisperManager.checkFFmpegAvailability(),
		getAudioDiagnostics: () => whisperManager.getDiagnostics(),
		// With the wishes of the next dictation, which would else start it again.
		whisperServerStart: (model) =>
			whisperManager.startServer(model, speechSettings.getWhisperVadOptionsForContext("dictation")),
		whisperServerStop: () => whisperManager.stopServer(),
		whisperServerStatus: () => whisperManager.getServerStatus(),

		transcribeLocalParakeet: dictated("nvidia"),
		checkParakeetInstallation: () => parakeetManager.checkParakeetInstallation(),
		downloadParakeetModel: downloaded("parakeet-download-progress", (...task) =>
			parakeetManager.downloadParakeetModel(...task),
		),
		checkParakeetModelStatus: (model) => parakeetManager.checkModelStatus(model),
		listParakeetModels: () => parakeetManager.listParakeetModels(),
		deleteParakeetModel: (model) => removed(parakeetManager.deleteParakeetModel(model)),
		deleteAllParakeetModels: () => removed(parakeetManager.deleteAllParakeetModels()),
		cancelParakeetDownload: () => parakeetManager.cancelDownload(),
		getParakeetDiagnostics: () => parakeetManager.getDiagnostics(),
		parakeetServerStart: async (model) => {
			const started = await parakeetManager.startServer(model);
			// Also when it could not be started now: it is what the user wants.
			const wanted = { LOCAL_TRANSCRIPTION_PROVIDER: "nvidia", PARAKEET_MODEL: model };
			// Comes after the start has answered, and does not look at `started`: an answer that
			// reports failure still leaves provider and model set for the next startup.
			environmentManager.syncStartupEnv(wanted);
			return started;
		},
		parakeetServerStop: async () => {
			await parakeetManager.stopServer();
			// Sets nothing and names the two variables that `parakeetServerStart` wrote. This
			// waits for the stop, so a stop that rejects leaves them as they were.
			environmentManager.syncStartupEnv({}, ["LOCAL_TRANSCRIPTION_PROVIDER", "PARAKEET_MODEL"]);
		},
		parakeetServerStatus: () => parakeetManager.getServerStatus(),

		selectAudioFile: async () => {
			const filters = [{ name: "Audio Files", extensions: [...AUDIO_EXTENSIONS] }];
			const filePath = await dialogs.openFile({ filters });
			// A dialog that was closed without a choice gives no path, and the answer then has no
			// `filePath` at all.
			return filePath ? { canceled: false, filePath } : { canceled: true };
		},
		// A file that cannot be read counts as 0 bytes, so 0 does not tell an empty file from one
		// that is gone.
		getFileSize: (filePath) =>
			stat(filePath).then(
				({ size }) => size,
				() => 0,
			),
		transcribeAudioFile: (filePath, options) =>
			attempt(debugLogger, "Failed to transcribe an audio file", async () => {
				await stat(filePath); // a file that is gone says so
				// The `catch` belongs to the conversion alone: what `stat` or `recognise` throws
				// keeps its own form and is not passed through `fileFailure`.
				const audio = await ffmpeg.readAsWav(filePath).catch((error: unknown) => {
					throw fileFailure(error);
				});
				// No signal goes along here, unlike in `dictated`, and the context is that of a
				// note recording.
				return recognise(audio, chosen(options?.provider, options), { context: "noteRecording" });
			}),
	} satisfies Partial<HandlersOf<typeof engines>>;
};

export const modelsFolderHandlers = ({ system }: { system: Pick<ShellSystem, "openPath"> }) =>
	({
		openWhisperModelsFolder: () =>
			attempt(debugLogger, "Failed to open the models folder", async () => {
				const folder = getCacheRoot();
				// Before the first download the folder may not exist yet, and there would be
				// nothing to open. With `recursive` an existing folder is no error.
				await mkdir(folder, { recursive: true });
				await system.openPath(folder);
				return done;
			}),
	}) satisfies Partial<HandlersOf<typeof diagnostics>>;
