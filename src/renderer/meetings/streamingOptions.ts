import { getBatchTranscriptionOptions } from "#renderer/dictation/capture/meetingRecordingBatch.ts";
import { shouldUseStreaming } from "#renderer/dictation/routes/streamingProviders.ts";
import { useNoteRecordingProvidersStore } from "#renderer/settings/noteRecordingProviders.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { MeetingStreamingOptions, RecordingKind } from "#types/meetings.ts";
import { whoHears, whoHearsLive } from "#utils/speech/whoHears.ts";

/** Whether a recording gets its words at its end, and not while it runs: nobody else hears it live than would a dictation. */
export function shouldUseBatchMode(settings: SettingsValues, kind: RecordingKind): boolean {
	if (whoHears(settings).route === "ownKey" && !shouldUseStreaming(settings, null)) return true;
	return kind === "note" ? settings.noteBatchTranscriptionEnabled : settings.meetingBatchTranscriptionEnabled;
}

/** Who hears a recording while it runs, as the settings say it now. */
export function resolveMeetingStreamingOptions(settings: SettingsValues): MeetingStreamingOptions {
	const { provider, mode, localProvider, localModel, language } = getBatchTranscriptionOptions(settings);
	if (provider === "local") return { provider, localProvider, localModel, language };
	const wanted = whoHearsLive(settings)?.model;
	const [service] = useNoteRecordingProvidersStore.getState().providers ?? [];
	if (mode === "byok" || !service) return { provider: "openai-realtime", model: wanted, mode, language };
	const { id, models } = service;
	const model = models.find((one) => one.id === wanted) ?? models.find((one) => one.default) ?? models[0];
	const name = `${id}-realtime` as MeetingStreamingOptions["provider"]; // others are refused
	return { provider: name, model: model?.id, mode, language };
}
