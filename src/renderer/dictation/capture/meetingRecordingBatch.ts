import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import { sttExcludedAgentNames } from "#renderer/dictation/agentName.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { BatchTranscriptionOptions, RecordingKind } from "#types/meetings.ts";
import { noSpeechError, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { settle } from "#utils/lib/settle.ts";
import { incompleteError, NOT_STORED_CODE, waitingError } from "#utils/meetings/captureErrors.ts";
import { segmentsToTranscript } from "#utils/meetings/recordingSegments.ts";
import { buildSttDictionaryPrompt } from "#utils/speech/sttDictionaryPrompt.ts";
import { engineOf, whoHears } from "#utils/speech/whoHears.ts";

/** Who recognises a recording, as the settings say it now. */
export function getBatchTranscriptionOptions(settings: SettingsValues): BatchTranscriptionOptions {
	const initialPrompt = buildSttDictionaryPrompt(settings.customDictionary, sttExcludedAgentNames());
	const common = {
		language: getBaseLanguageCode(settings.preferredLanguage),
		persistRecording: settings.dataRetentionEnabled,
		...(initialPrompt && { initialPrompt }),
	};
	const hearer = whoHears(settings);
	const { route, provider, model, address } = hearer;
	if (provider === "local") {
		const usual = route === "parakeet" ? "parakeet-tdt-0.6b-v3" : "base";
		return { provider, localProvider: engineOf(hearer), localModel: model || usual, ...common };
	}
	if (route === "account") return { provider: "cloud", mode: "orvasi", ...common };
	const service = { cloudProvider: provider, cloudModel: model, cloudBaseUrl: address };
	return { provider: "cloud", mode: "byok", ...service, ...common };
}

interface BatchSession {
	token: string;
	kind: RecordingKind;
	settings: SettingsValues;
	onProgress?: (completed: number, total: number) => void;
}
export interface HeardSession {
	text: string;
	/** Where the words are: the session's note may have been deleted. */
	noteId: number | null;
	/** Its row, if it has one. */
	transcriptionId?: number | null;
	/** Which words are missing. */
	error: RecordingError | null;
}
type TranscribingBridge = Pick<
	AppBridge,
	"onBatchRecordingProgress" | "batchRecordingTranscribe" | "getFullDisk"
>;
/** Ends the session. Its note has the lines before this answers, which may take as long as a meeting. */
export async function transcribeBatchSession(
	bridge: TranscribingBridge,
	{ token, kind, settings, onProgress }: BatchSession,
): Promise<HeardSession> {
	const stop = bridge.onBatchRecordingProgress((progress) => {
		if (progress.token === token) onProgress?.(progress.completed, progress.total);
	});
	const answer = await settle(
		bridge.batchRecordingTranscribe({
			token,
			chunkSeconds: settings.batchTranscriptionChunkSeconds,
			vadScope: kind === "meeting" ? "meeting" : "noteRecording",
			transcriptionOptions: getBatchTranscriptionOptions(settings),
		}),
	);
	stop();
	if (!answer.success) {
		logger.error("Batch transcription failed", { error: answer.error }, "meeting");
		const isWaiting = answer.code === NOT_STORED_CODE;
		const error: RecordingError = isWaiting
			? waitingError(await bridge.getFullDisk().catch(() => null), answer.error)
			: { title: "dictation.failed", rawMessage: answer.error, role: "speech" };
		return { text: "", noteId: null, error };
	}
	const { segments, chunkErrors: [rawMessage] = [], noteId, transcriptionId } = answer;
	const text = segmentsToTranscript(segments);
	if (text)
		return {
			text,
			noteId,
			transcriptionId,
			error: rawMessage ? incompleteError(rawMessage, transcriptionId) : null,
		};
	const failed = { title: "dictation.failed", rawMessage, transcriptionId, role: "speech" } as const;
	return { text, noteId, transcriptionId, error: rawMessage ? failed : noSpeechError(transcriptionId) };
}
