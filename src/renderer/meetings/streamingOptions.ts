import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import { useNoteRecordingProvidersStore } from "#renderer/settings/noteRecordingProviders.ts";
import {
	selectResolvedMeetingTranscription,
	selectResolvedSttSettings,
} from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { BatchTranscriptionOptions, MeetingStreamingOptions, RecordingKind } from "#types/meetings.ts";
import { speechProvider } from "#utils/speech/speechTarget.ts";
import { getBatchTranscriptionOptions } from "./meetingRecordingBatch.ts";

/** Nobody has chosen a cloud for meetings: they go where dictations go. */
const followsDictation = ({ meetingCloudTranscriptionMode, meetingUseLocalWhisper }: SettingsValues) =>
	!meetingCloudTranscriptionMode && !meetingUseLocalWhisper;

/** Whether a recording gets its words at its end, and not while it runs. A server of one's own can't hear as one speaks. */
export function shouldUseBatchMode(settings: SettingsValues, kind: RecordingKind): boolean {
	if (followsDictation(settings) && speechProvider(settings) === "lan") return true;
	return kind === "note" ? settings.noteBatchTranscriptionEnabled : settings.meetingBatchTranscriptionEnabled;
}

/** Who hears a recording while it runs, as the settings say it now. */
export function resolveMeetingStreamingOptions(settings: SettingsValues): MeetingStreamingOptions {
	const resolved = selectResolvedMeetingTranscription(settings);
	const local = followsDictation(settings) ? selectResolvedSttSettings(settings) : resolved;
	if (local.useLocalWhisper) {
		const { localTranscriptionProvider: localProvider, parakeetModel, whisperModel } = local;
		const localModel =
			localProvider === "nvidia" ? parakeetModel || "parakeet-tdt-0.6b-v3" : whisperModel || "base";
		const language = getBaseLanguageCode(settings.preferredLanguage);
		return { provider: "local", localProvider, localModel, language };
	}
	// An own key that is missing is asked for: nothing goes to the account's cloud unasked.
	const mode = resolved.cloudTranscriptionMode === "byok" ? "byok" : "orvasi";
	const providers = useNoteRecordingProvidersStore.getState().providers ?? [];
	const provider = providers.find(({ id }) => id === resolved.cloudTranscriptionProvider) ?? providers[0];
	if (!provider) {
		logger.debug("Streaming providers catalog not loaded, falling back to OpenAI default");
		return { provider: "openai-realtime", model: "gpt-4o-mini-transcribe", mode };
	}
	const { models } = provider;
	const model =
		models.find(({ id }) => id === resolved.cloudTranscriptionModel) ??
		models.find(({ default: isDefault }) => isDefault) ??
		models[0];
	const name = `${provider.id}-realtime` as MeetingStreamingOptions["provider"]; // others are refused
	return { provider: name, model: model?.id, mode };
}

/** Who hears what was missed then: sound for this computer's ears doesn't leave it. */
export function getStreamedTranscriptionOptions(
	settings: SettingsValues,
	{ provider, localProvider, localModel, language }: MeetingStreamingOptions,
): BatchTranscriptionOptions {
	const options = getBatchTranscriptionOptions(settings);
	if (provider !== "local") return options;
	const { persistRecording, initialPrompt } = options;
	return { provider, localProvider, localModel, language, persistRecording, initialPrompt };
}
