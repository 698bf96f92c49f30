/*
 * Has a recorded session transcribed and says what came of it. The settings are turned into the
 * recogniser's options at the moment of the request, the session is named by its token, and
 * progress is passed on while the answer is awaited. The outcome is a text and at most one error,
 * also when the request fails.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { sttExcludedAgentNames } from "#renderer/dictation/agentName.ts";
import { selectResolvedSttSettings } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { BatchTranscriptionOptions, RecordingKind } from "#types/meetings.ts";
import { chooseRoute } from "#utils/dictation/chooseRoute.ts";
import { noSpeechError, type RecordingError } from "#utils/dictation/recordingErrors.ts";
import { settle } from "#utils/lib/settle.ts";
import { incompleteError } from "#utils/meetings/captureErrors.ts";
import { segmentsToTranscript } from "#utils/meetings/recordingSegments.ts";
import { speechProvider } from "#utils/speech/speechTarget.ts";
import { buildSttDictionaryPrompt } from "#utils/speech/sttDictionaryPrompt.ts";

/** Who recognises a recording, as the settings say it now. */
export function getBatchTranscriptionOptions(settings: SettingsValues): BatchTranscriptionOptions {
	const resolved = selectResolvedSttSettings(settings);
	// An empty prompt is left out of the options altogether.
	const initialPrompt = buildSttDictionaryPrompt(settings.customDictionary, sttExcludedAgentNames());
	const common = {
		language: resolved.language,
		persistRecording: settings.dataRetentionEnabled,
		...(initialPrompt && { initialPrompt }),
	};
	// Local routes come first, then the account; whatever remains uses the user's own key or
	// server.
	const route = chooseRoute(settings);
	if (route === "whisper" || route === "parakeet") {
		const localProvider = resolved.localTranscriptionProvider;
		// The route chooses between the two model settings: "parakeet" takes parakeetModel,
		// "whisper" takes whisperModel.
		const localModel = route === "parakeet" ? resolved.parakeetModel : resolved.whisperModel;
		return { provider: "local", localProvider, localModel, ...common };
	}
	if (route === "account") return { provider: "cloud", mode: "orvasi", ...common };
	// With an own server the provider and address are replaced, while the model comes from the
	// same setting as for other services.
	const isOwnServer = speechProvider(settings) === "lan";
	return {
		provider: "cloud",
		mode: "byok",
		cloudProvider: isOwnServer ? "lan" : resolved.cloudTranscriptionProvider,
		cloudModel: resolved.cloudTranscriptionModel,
		cloudBaseUrl: isOwnServer ? settings.remoteTranscriptionUrl : resolved.cloudTranscriptionBaseUrl,
		...common,
	};
}

interface BatchSession {
	token: string;
	kind: RecordingKind;
	settings: SettingsValues;
	onProgress?: (completed: number, total: number) => void;
}
/**
 * Ends the session. Its note has the lines before this answers, which may take as long as a meeting. `error` says which
 * words are missing.
 */
export async function transcribeBatchSession(
	bridge: Pick<AppBridge, "onBatchRecordingProgress" | "batchRecordingTranscribe">,
	{ token, kind, settings, onProgress }: BatchSession,
): Promise<{ text: string; error: RecordingError | null }> {
	// Listens before the request is made, so that no early progress is lost. The token keeps out
	// the progress of other sessions.
	const stop = bridge.onBatchRecordingProgress((progress) => {
		if (progress.token === token) onProgress?.(progress.completed, progress.total);
	});
	try {
		const heard = await settle(
			bridge.batchRecordingTranscribe({
				token,
				chunkSeconds: settings.batchTranscriptionChunkSeconds,
				vadScope: kind === "meeting" ? "meeting" : "noteRecording",
				transcriptionOptions: getBatchTranscriptionOptions(settings),
			}),
		);
		if (!heard.success) {
			logger.error("Batch transcription failed", { error: heard.error }, "meeting");
			return { text: "", error: { title: "dictation.failed", rawMessage: heard.error, role: "stt" } };
		}
		// Only the first chunk error is kept: of "timeout" and "busy" the user sees "timeout".
		// With none, rawMessage is undefined.
		const { segments, chunkErrors: [rawMessage] = [], transcriptionId } = heard;
		const text = segmentsToTranscript(segments);
		// Some text with a chunk error is incomplete, not failed, so the text is kept.
		if (text) return { text, error: rawMessage ? incompleteError(rawMessage, transcriptionId) : null };
		const failed = { title: "dictation.failed", rawMessage, transcriptionId, role: "stt" } as const;
		// Without text, a chunk error means the recognition failed; without either, nothing was
		// said.
		return { text, error: rawMessage ? failed : noSpeechError(transcriptionId) };
	} finally {
		// Runs on every way out, or the listener would outlive its session.
		stop();
	}
}
