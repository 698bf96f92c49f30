/*
 * Draws the advanced options of speech recognition, from the preview and the graphics device to
 * batches and voice detection. The rows get the name of a setting and a translation key, and read
 * and write the settings store themselves, so nothing is handed back to the caller and no state is
 * held here. The caller only decides whether the voice detection group is drawn.
 */
import { useTranslation } from "react-i18next";
import { GpuDeviceSelect } from "#renderer/catalogue/pickers/GpuDeviceSelect.tsx";
import { SettingControl, SettingNumber, SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { getLiveIntervalLabelKey } from "#utils/meetings/liveTranscriptLabels.ts";
import { LIVE_TRANSCRIPT_INTERVAL_OPTIONS } from "#utils/settings/clampLiveTranscriptInterval.ts";

/**
 * Start of the translation keys below. As a constant it keeps its literal type, so a key put
 * together from it is still checked against the existing texts.
 */
const text = "settingsPage.transcription";

/** @param hasVoiceDetection only the engine of this computer that uses it can be told how */
export function SpeechAdvanced({ hasVoiceDetection }: { hasVoiceDetection: boolean }) {
	// Needed for the group titles and the interval names: the setting rows take keys and translate
	// them themselves.
	const { t } = useTranslation();
	// The interval is stored as a number while the Select works with strings, hence String(value)
	// on the way in and Number(seconds) on the way out. Without the second, a string would land in
	// a numeric setting.
	return (
		<>
			<div className="panel">
				<SettingSwitch name="showTranscriptionPreview" text={`${text}.transcriptionPreview`} />
				<GpuDeviceSelect purpose="transcription" />
			</div>
			<SettingGroup title={t(`${text}.loopGuard.title`)} description={t(`${text}.loopGuard.description`)}>
				<SettingSwitch name="removeTranscriptionLoops" text={`${text}.loopGuard.toggle.title`} />
			</SettingGroup>
			<SettingGroup title={t(`${text}.batch.title`)} description={t(`${text}.batch.description`)}>
				<SettingSwitch name="noteBatchTranscriptionEnabled" text={`${text}.batch.notesEnabled`} />
				<SettingSwitch name="meetingBatchTranscriptionEnabled" text={`${text}.batch.meetingsEnabled`} />
				<SettingNumber
					name="batchTranscriptionChunkSeconds"
					text={`${text}.batch.chunkDurationLabel`}
					step={15}
				/>
				<SettingControl name="liveTranscriptIntervalSeconds" text={`${text}.batch.liveIntervalLabel`}>
					{({ label, value, onChange }) => (
						<Select
							label={label}
							value={String(value)}
							onChange={(seconds) => onChange(Number(seconds))}
							options={LIVE_TRANSCRIPT_INTERVAL_OPTIONS.map((seconds) => ({
								value: String(seconds),
								label: t(getLiveIntervalLabelKey(seconds)),
							}))}
						/>
					)}
				</SettingControl>
			</SettingGroup>
			{hasVoiceDetection && <VoiceDetection />}
		</>
	);
}

/**
 * Pairs each numeric setting with its part of the translation keys: "threshold" leads to
 * settingsPage.transcription.vad.fields.threshold.label and .info. "as const" keeps the names
 * literal, which SettingNumber needs to accept them.
 */
const NUMBERS = [
	{ name: "whisperVadThreshold", field: "threshold", step: 0.01 },
	{ name: "whisperVadMinSpeechDurationMs", field: "minSpeechDurationMs", step: 10 },
	{ name: "whisperVadMinSilenceDurationMs", field: "minSilenceDurationMs", step: 10 },
	{ name: "whisperVadMaxSpeechDurationS", field: "maxSpeechDurationS", step: 1 },
] as const;

/**
 * The number rows stay visible whatever the switches say. Their description is passed explicitly
 * because its key ends in "info" beside "label".
 */
function VoiceDetection() {
	const { t } = useTranslation();
	return (
		<SettingGroup title={t(`${text}.vad.title`)} description={t(`${text}.vad.description`)}>
			<SettingSwitch name="dictationSileroEnabled" text={`${text}.vad.toggles.dictation.title`} />
			<SettingSwitch name="noteRecordingSileroEnabled" text={`${text}.vad.toggles.noteRecording.title`} />
			<SettingSwitch name="meetingSileroEnabled" text={`${text}.vad.toggles.meeting.title`} />
			{NUMBERS.map(({ name, field, step }) => (
				<SettingNumber
					key={name}
					name={name}
					text={`${text}.vad.fields.${field}.label`}
					description={`${text}.vad.fields.${field}.info`}
					step={step}
				/>
			))}
		</SettingGroup>
	);
}
