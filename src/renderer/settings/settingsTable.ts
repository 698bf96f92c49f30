/*
 * Describes the application's settings as rows that say how a stored text is read, what a setter
 * accepts and who hears of a change. Small constructors build the rows, and shared option groups
 * are spread into them; whatever is spread or written later wins. The store takes the initial
 * values from here and replaces them with what `read` makes of the storage. On a change a value
 * passes through `accept`, then `write`, then the state, then `apply`, and `tellMain` comes last,
 * so the later steps see the accepted value.
 */
import { ACTION_SLOTS, type ActionSlot, HOTKEYS, type HotkeyRow } from "#config/hotkeys.ts";
import {
	API_ENDPOINTS,
	KEYED_PROVIDERS,
	type KeySetting,
	keySettingOf,
	PROVIDERS,
} from "#config/providers.ts";
import { normalizeUiLanguage } from "#locales/uiLanguages.ts";
import { i18n } from "#renderer/app/i18n.ts";
import type { GoogleCalendarAccount } from "#types/calendarAccounts.ts";
import type { InferenceMode } from "#types/inference.ts";
import type { WhisperVadConfig } from "#types/speech.ts";
import { clampLiveTranscriptInterval } from "#utils/settings/clampLiveTranscriptInterval.ts";
import { clampWhisperVad, WHISPER_VAD_LIMITS } from "#utils/settings/clampWhisperVad.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { resolveCancelHotkey } from "#utils/settings/resolveCancelHotkey.ts";
import { clampAudioRetentionDays } from "#utils/store/clampAudioRetentionDays.ts";
import { choice, flag, list, number, type Secret, type Stored, secret, text } from "./settingKinds.ts";
import { kept, meetingDetection, microphone, notifications, voiceActivity } from "./toldTogether.ts";

/**
 * `as const` keeps the type at the literal `true` that the options ask for. A row without this
 * group stays on this machine.
 */
const backup = { backup: true } as const;
/**
 * There is no "enterprise" here, unlike in TEXT_MODES: stored as the transcription mode, it reads
 * as the initial "local".
 */
const CLOUD_AND_LOCAL = ["providers", "local", "self-hosted"] as const;
const ENGINES = ["whisper", "nvidia"] as const;
const SERVERS = ["lan", "openai-compatible"] as const;

/** Whole numbers: what a person types is rounded, and nonsense gives the lower end. */
const count = (initial: number, min: number, max: number) => {
	// Expects a real number: NaN would pass through both comparisons, so both callers sort it out
	// first.
	const hold = (value: number) => Math.min(max, Math.max(min, value));
	const read = (stored: unknown) => {
		// parseInt cuts off instead of rounding: with the limits 0 to 5, "2.7" reads as 2 and "9"
		// as 5. `number` also calls this with undefined to learn the initial value; that text
		// isn't a number either, so it gives `initial`.
		const wanted = Number.parseInt(String(stored), 10);
		return Number.isNaN(wanted) ? initial : hold(wanted);
	};
	// The setter rounds, so 2.7 becomes 3 here. What isn't a finite number gives `min` and not
	// `initial`, unlike in `read`.
	const accept = (value: number) => (Number.isFinite(Number(value)) ? hold(Math.round(Number(value))) : min);
	// `accept` goes in as an option because `number` spreads its options last; otherwise `read`
	// would serve as the setter's check too. The limits are added to the row for the field that
	// edits it.
	return { ...number(read, { ...backup, accept }), min, max };
};

/**
 * Used by the clamp and spread into the row as well, so the field and the stored value share the
 * same limits.
 */
const CHUNK_SECONDS = { min: 30, max: 300 };
/**
 * Serves for the initial value, for reading and for the setter. Undefined gives 30, 45.6 gives 46,
 * 1000 gives 300, and "abc" gives 90. An empty text isn't undefined: it counts as 0 and is raised
 * to 30.
 */
const clampChunkSeconds = (seconds: unknown): number => {
	const { min, max } = CHUNK_SECONDS;
	if (seconds === undefined) return min;
	const wanted = Number(seconds);
	return Number.isFinite(wanted) ? Math.min(max, Math.max(min, Math.round(wanted))) : 90;
};
const readIdleTimeout = (stored: unknown): number => {
	// Number("") is 0, which would pass as a finite timeout, so the empty text is turned into NaN
	// by hand. No limits apply: any finite number is kept as it is, and the rest gives the
	// default.
	const wanted = stored === undefined || stored === "" ? Number.NaN : Number(stored);
	return Number.isFinite(wanted) ? wanted : 1_800_000;
};

/**
 * One row for one field of the voice activity configuration. `voiceActivity` is the same option
 * group that the three Silero flags use, so a change to any of them sends the values of all
 * together. The clamp sees undefined for the initial value, text from the storage and whatever a
 * setter is given.
 */
const vad = (field: keyof WhisperVadConfig) => {
	const { min, max } = WHISPER_VAD_LIMITS[field];
	return { ...number((value) => clampWhisperVad(field, value), { ...backup, ...voiceActivity }), min, max };
};
/** Kept in the configuration file, beside the keys that belong to it. */
const inEnv = (initial: string, tellMain: Stored<string>["tellMain"]) =>
	text(initial, { savesEnv: true, tellMain });

/** Only its id is known here; the catalogue knows the rest. */
export interface ModelPreset {
	/**
	 * The list of presets drops an entry whose id isn't a string, null included, when it is read.
	 */
	id: string;
	/**
	 * Fields unknown here survive, because the list is written back as JSON with its entries
	 * whole.
	 */
	[field: string]: unknown;
}

/**
 * Typed as InferenceMode, so the rows made from it hold that type and a misspelt mode doesn't
 * compile.
 */
const TEXT_MODES: readonly InferenceMode[] = ["providers", "local", "self-hosted", "enterprise"];

/**
 * One row for each setting; everything else about settings is derived from it: the state, its setters, reading and
 * reading again, what follows the account and what the main process is told.
 */
export const SETTINGS = {
	// Interface and windows
	uiLanguage: {
		...text("en"),
		...backup,
		// Replaces the `read` of `text`, which would keep the stored text as it is. "ZH_tw" in the
		// storage becomes "zh-TW".
		read: (stored: string): string => normalizeUiLanguage(stored),
		// The same function as for reading, so a running window and a new one agree: "fr_FR" is
		// stored, shown and told as "fr".
		accept: (language: string): string => normalizeUiLanguage(language),
		// Runs after the state has been set. `void` drops the promise, so nobody waits for the
		// texts to change.
		apply: (language: string) => void i18n.changeLanguage(language),
		// Receives the normalized language, never the text that the setter was given.
		tellMain: (bridge, language) => bridge.setUiLanguage(language),
		failure: "Failed to sync UI language to main process",
	} satisfies Stored<string> as Stored<string>,
	theme: choice(["light", "dark", "auto"], "light", { ...backup, other: "auto" }),
	advancedMode: flag(true, backup),
	overlaySize: choice(["small", "medium", "large"], "medium", {
		...backup,
		isStrict: true,
		onlyIfChanged: true,
		// A size that isn't listed is refused before it gets here, and the current one again is
		// filtered out. Reading is more lenient: "huge" in the storage gives "medium".
		tellMain: (bridge, size) => bridge.notifyOverlaySizeChanged(size),
	}),
	panelStartPosition: choice(["bottom-right", "center", "bottom-left"], "bottom-right", {
		...backup,
		onlyIfChanged: true,
		// Without `isStrict` the list counts only for reading, where any other text gives
		// "bottom-right"; the setter relies on the type of its argument.
		tellMain: (bridge, position) => bridge.notifyPanelStartPositionChanged(position),
	}),
	floatingIconAutoHide: flag(false, {
		...backup,
		onlyIfChanged: true,
		tellMain: (bridge, isOn) => bridge.notifyFloatingIconAutoHideChanged(isOn),
	}),
	startMinimized: flag(false, {
		...backup,
		onlyIfChanged: true,
		// Isn't marked as told at start, so opening a window doesn't repeat it; only a real change
		// does.
		tellMain: (bridge, isOn) => bridge.notifyStartMinimizedChanged(isOn),
	}),
	showTranscriptionPreview: flag(false, backup),
	modelWizardMode: choice(["basic", "advanced"], "basic", { ...backup, onlyIfChanged: true }),

	// Dictation transcription
	useLocalWhisper: flag(KEPT_SETTINGS.useLocalWhisper, { ...backup, ...kept }),
	localTranscriptionProvider: choice(ENGINES, "whisper", { ...backup, ...kept }),
	whisperModel: text(KEPT_SETTINGS.whisperModel, { ...backup, ...kept }),
	parakeetModel: text(KEPT_SETTINGS.parakeetModel, { ...backup, ...kept }),
	transcriptionMode: choice(CLOUD_AND_LOCAL, "local", { ...backup, ...kept }),
	remoteTranscriptionType: choice(SERVERS, "lan"),
	remoteTranscriptionUrl: text(KEPT_SETTINGS.remoteTranscriptionUrl, kept),
	cloudTranscriptionProvider: text(KEPT_SETTINGS.cloudTranscriptionProvider, { ...backup, ...kept }),
	cloudTranscriptionModel: text(KEPT_SETTINGS.cloudTranscriptionModel, { ...backup, ...kept }),
	cloudTranscriptionBaseUrl: text(KEPT_SETTINGS.cloudTranscriptionBaseUrl, { ...backup, ...kept }),
	cloudTranscriptionMode: text(KEPT_SETTINGS.cloudTranscriptionMode, { ...backup, ...kept }),
	allowLocalFallback: flag(false, backup),
	fallbackWhisperModel: text("base", backup),
	preferredLanguage: text(KEPT_SETTINGS.preferredLanguage, { ...backup, ...kept }),
	assemblyAiStreaming: flag(true, backup),
	customDictionary: list<string>({
		...backup,
		// Sends the whole list and not the difference. There is no `onlyIfChanged`, so setting an
		// equal list sends it again.
		tellMain: (bridge, words) => bridge.setDictionary(words),
		failure: "Failed to sync dictionary to SQLite",
	}),
	/** Words that the user corrects after pasting enter the dictionary. */
	autoLearnCorrections: flag(true, {
		isToldAtStart: true,
		// Not backed up, so each machine has its own choice, and every window tells it at its
		// start.
		tellMain: (bridge, isOn) => bridge.setAutoLearnEnabled(isOn),
	}),
	removeTranscriptionLoops: flag(true, {
		...backup,
		isToldAtStart: true,
		tellMain: (bridge, isOn) => bridge.setSttQualityConfig({ removeTranscriptionLoops: isOn }),
		failure: "Failed to sync whisper VAD config",
	}),

	// Meeting and note recording
	noteBatchTranscriptionEnabled: flag(true, backup),
	meetingBatchTranscriptionEnabled: flag(true, backup),
	batchTranscriptionChunkSeconds: { ...number(clampChunkSeconds, backup), ...CHUNK_SECONDS },
	liveTranscriptIntervalSeconds: number(clampLiveTranscriptInterval, {
		isToldAtStart: true,
		// The setter has already clamped the seconds, so the main process gets the same number
		// that is stored. This one doesn't follow the account.
		tellMain: (bridge, seconds) => bridge.syncLiveTranscriptInterval(seconds),
		failure: "Failed to sync live transcript interval",
	}),
	speakerDiarizationEnabled: flag(true, {
		...backup,
		isToldAtStart: true,
		// The initial value is true, so a new window takes any stored text but "false" as on. A
		// running window that reads again wants exactly "true".
		tellMain: (bridge, isOn) => bridge.setSpeakerDiarizationEnabled(isOn),
		failure: "Failed to sync speaker diarization preference",
	}),

	// Voice activity detection
	dictationSileroEnabled: flag(true, { ...backup, ...voiceActivity }),
	noteRecordingSileroEnabled: flag(true, { ...backup, ...voiceActivity }),
	meetingSileroEnabled: flag(true, { ...backup, ...voiceActivity }),
	whisperVadThreshold: vad("threshold"),
	whisperVadMinSpeechDurationMs: vad("minSpeechDurationMs"),
	whisperVadMinSilenceDurationMs: vad("minSilenceDurationMs"),
	whisperVadMaxSpeechDurationS: vad("maxSpeechDurationS"),
	whisperVadSpeechPadMs: vad("speechPadMs"),
	whisperVadSamplesOverlap: vad("samplesOverlap"),

	// Language models
	useCleanupModel: flag(true, backup),
	useDictationAgent: flag(true, backup),
	textAgentMode: choice(TEXT_MODES, "local", backup),
	textAgentProvider: text("local", backup),
	textAgentModel: text("", backup),
	textAgentCloudMode: text("", backup),
	textAgentCloudBaseUrl: text("", backup),
	textAgentRemoteUrl: text("", backup),
	textAgentDisableThinking: flag(true, backup),
	textAgentCustomApiKey: secret("textAgentCustom", "TextAgentCustomKey", "custom"),
	/** The same once more, for earlier versions: they let clean-up have a model of its own. */
	cleanupMode: choice(TEXT_MODES, "providers"),
	cleanupProvider: text("openai", backup),
	cleanupModel: text("", backup),
	cleanupCloudMode: text("byok"),
	cleanupCloudBaseUrl: text(API_ENDPOINTS.OPENAI_BASE),
	cleanupRemoteUrl: text(),
	cleanupCustomApiKey: secret("cleanupCustom", "CleanupCustomKey", "custom"),

	// Enterprise and provider accounts
	...(Object.fromEntries(
		KEYED_PROVIDERS.map((id) => [keySettingOf(id), secret(id, PROVIDERS[id].key.member, id)]),
	) as Record<KeySetting, Secret>),
	customTranscriptionApiKey: secret("customTranscription", "CustomTranscriptionKey", "custom"),
	bedrockAuthMode: text("sso"),
	bedrockRegion: inEnv("us-east-1", (bridge, value) => bridge.saveBedrockRegion(value)),
	bedrockProfile: inEnv("", (bridge, value) => bridge.saveBedrockProfile(value)),
	bedrockAccessKeyId: secret("bedrockAccessKeyId", "BedrockAccessKeyId"),
	bedrockSecretAccessKey: secret("bedrockSecretAccessKey", "BedrockSecretAccessKey"),
	bedrockSessionToken: secret("bedrockSessionToken", "BedrockSessionToken"),
	azureEndpoint: inEnv("", (bridge, value) => bridge.saveAzureEndpoint(value)),
	azureApiKey: secret("azureApiKey", "AzureApiKey"),
	azureDeploymentName: inEnv("", (bridge, value) => bridge.saveAzureDeployment(value)),
	azureApiVersion: inEnv("2024-10-21", (bridge, value) => bridge.saveAzureApiVersion(value)),
	vertexAuthMode: text("adc"),
	vertexProject: inEnv("", (bridge, value) => bridge.saveVertexProject(value)),
	vertexLocation: inEnv("us-central1", (bridge, value) => bridge.saveVertexLocation(value)),
	vertexApiKey: secret("vertexApiKey", "VertexApiKey"),

	// Hotkeys and activation
	/** Empty: the platform's default. */
	dictationKey: text("", {
		...backup,
		// Two calls for one change: the notice goes out first, then the key is saved. Only the
		// promise of the save is returned, so waiting for the result covers the save and not the
		// notice.
		tellMain: (bridge, hotkey) => {
			bridge.notifyHotkeyChanged(hotkey);
			return bridge.saveDictationKey(hotkey);
		},
	}),
	cancelKey: {
		...text(resolveCancelHotkey("")),
		...backup,
		read: resolveCancelHotkey,
		accept: resolveCancelHotkey,
	},
	/** Empty: the user wants none. */
	...(Object.fromEntries(
		ACTION_SLOTS.map((slot) => {
			// The wider type lets `initial` and `backup` be read from every row, including those
			// that don't have them.
			const row: HotkeyRow = HOTKEYS[slot];
			// `??` keeps an initial value of "", which means no hotkey; only a missing one falls
			// back to `standard`. Without `backup` in the row the second argument is undefined,
			// and `text` uses its empty options.
			return [row.setting, text(row.initial ?? row.standard, row.backup && backup)];
		}),
	) as Record<(typeof HOTKEYS)[ActionSlot]["setting"], Stored<string>>),
	activationMode: choice(["tap", "push"], "tap", {
		...backup,
		// Choosing the current mode again tells it once more, as there is no `onlyIfChanged`.
		tellMain: (bridge, mode) => bridge.notifyActivationModeChanged(mode),
	}),
	meetingHotkeyLayoutMode: choice(["full-width", "side-panel"], "full-width", backup),

	// Microphone and feedback
	preferBuiltInMic: flag(true, { ...backup, ...microphone }),
	selectedMicDeviceId: text("", { ...backup, ...microphone }),
	audioCuesEnabled: flag(true, backup),
	pauseMediaOnDictation: flag(true, backup),

	// Dictation output and notes
	autoPasteEnabled: flag(true, backup),
	keepTranscriptionInClipboard: flag(false, backup),
	// Their setters tell of a change.
	dictationDestination: choice(["note", "paste"], "note", backup),
	dictationTargetNoteId: {
		kind: "stored",
		initial: null,
		// Null is written as the text "null", which isn't a number and so reads as null again. The
		// check for more than 0 also turns "" and "-3" into null, while "12" gives 12.
		read: (stored) => (Number.isFinite(Number(stored)) && Number(stored) > 0 ? Number(stored) : null),
		write: String,
		// Null has to pass, since it clears the target; only undefined would make the store refuse
		// the change.
		accept: (noteId) => noteId,
		...backup,
	} satisfies Stored<number | null> as Stored<number | null>,
	dictationTargetPinned: flag(false, backup),
	noteFilesEnabled: flag(KEPT_SETTINGS.noteFilesEnabled, { ...backup, ...kept }),
	noteFilesPath: text(KEPT_SETTINGS.noteFilesPath, { ...backup, ...kept }),
	autoGroupEnabled: flag(false),
	autoGroupIdleTimeoutMs: number(readIdleTimeout),

	// Brews
	autoGenerateNoteTitle: flag(true, backup),
	autoBrewNewNotesDefault: flag(true, backup),
	brewContextIncludePriorBrews: flag(false, backup),
	brewContextIncludeLinkedChat: flag(false, backup),
	brewContextPriorBrewCount: count(2, 0, 5),
	brewContextBudgetPercent: count(15, 0, 40),

	// Privacy and data
	cloudBackupEnabled: flag(true),
	dataRetentionEnabled: flag(KEPT_SETTINGS.dataRetentionEnabled, { ...backup, ...kept }),
	audioRetentionDays: number(clampAudioRetentionDays, {
		...backup,
		isToldAtStart: true,
		// Gets the days after clamping: a setter called with 0 stores 1 and tells 1.
		tellMain: (bridge, days) => bridge.syncAudioRetention(days),
		failure: "Failed to sync audio retention",
	}),

	// Notifications
	notificationsEnabled: flag(true, { ...backup, ...notifications }),
	notifyMeetingDetection: flag(true, { ...backup, ...notifications }),
	notifyCalendarReminders: flag(true, { ...backup, ...notifications }),
	notifyUpdates: flag(true, { ...backup, ...notifications }),
	notifyBrewComplete: flag(true, { ...backup, ...notifications }),
	notifyRecordingStarted: flag(true, { ...backup, ...notifications }),
	speakRecordingNotice: flag(true, { ...backup, ...notifications }),

	// Meeting detection and calendar
	meetingProcessDetection: flag(true, { ...backup, ...meetingDetection }),
	meetingAudioDetection: flag(true, { ...backup, ...meetingDetection }),
	gcalAccounts: list<GoogleCalendarAccount>(),
	gcalPrimaryOnly: flag(true, {
		...backup,
		isToldAtStart: true,
		// This choice is backed up while `gcalAccounts` isn't, so it can reach a machine that has
		// no account connected yet.
		tellMain: (bridge, isOn) => bridge.gcalSetPrimaryOnly(isOn),
		failure: "Failed to sync gcal primary-only",
	}),

	// Models and presets
	modelPresets: list<ModelPreset>({ ...backup, keeps: (preset) => typeof preset?.id === "string" }),
	activeModelPresetId: text("", { ...backup, onlyIfChanged: true }),

	// Account
	isSignedIn: flag(false),
} satisfies Record<string, Stored<unknown> | Secret>;
