/*
 * Maps what people may look for in the settings to the place where it stands. Each entry names a
 * section and, where that is too coarse, either a spot to scroll to or a tab of the model section;
 * no entry has both. Labels and descriptions are translation keys and so follow the language of
 * the interface, while keywords are fixed English. This is data alone: matching and navigation
 * belong to the code that reads it. A setting that moves to another section needs its entry
 * changed here, too, as nothing ties the two together.
 */
import type { ParseKeys } from "i18next";
import type { ModelSubTab, SettingsNavSection } from "./settingsSections.ts";

/**
 * Only the section is required as a destination. With neither of the two optional targets an entry
 * stands for the section as a whole, as "account" and "system" do.
 */
export interface SettingsSearchEntry {
	/**
	 * Unique in the index, which the type doesn't enforce, so check when adding one. It need not
	 * equal the section: "preferences" leads to "general", and "privacy-data" to "privacyData".
	 */
	id: string;
	/**
	 * Where the setting is shown, which can't be read off the label's key: "sound-effects" has a
	 * key under settingsPage.general and stands in "hotkeys", and "updates" has one there too and
	 * stands in "system".
	 */
	section: SettingsNavSection;
	/**
	 * Entries for a whole section take their key from settingsModal.sections, those for a single
	 * setting mostly from the page that shows it. A new text has to exist in the translations
	 * before it can be named here.
	 */
	labelKey: ParseKeys;
	/**
	 * Some entries have none, such as "updates" and "speaker-detection", so whoever shows a result
	 * must cope with a label alone.
	 */
	descriptionKey?: ParseKeys;
	/** English words that find it in every language. */
	keywords: readonly string[];
	/**
	 * A plain string, so a misspelt one still compiles: it has to agree with the name that the
	 * settings page uses for that spot. Several entries may share one, as "hotkeys" and
	 * "dictation-hotkey" both lead to "settings-hotkeys", and "privacy-data" and "storage-mode" to
	 * "settings-privacy". It is therefore no substitute for the id.
	 */
	scrollTarget?: string;
	/**
	 * Given only together with the section "modelSelection", though the type would allow it
	 * elsewhere. "speaker-detection" uses it to reach the "stt" tab, while "model-selection"
	 * leaves it out and so asks for no tab in particular.
	 */
	modelSubTab?: ModelSubTab;
}

/** What the search of the settings finds, in the order in which it is listed. */
export const SETTINGS_SEARCH_INDEX: readonly SettingsSearchEntry[] = [
	{
		id: "account",
		section: "account",
		labelKey: "settingsModal.sections.account.label",
		descriptionKey: "settingsModal.sections.account.description",
		keywords: ["profile", "sign in", "sign out", "login", "user"],
	},
	{
		id: "preferences",
		section: "general",
		labelKey: "settingsModal.sections.general.label",
		descriptionKey: "settingsModal.sections.general.description",
		keywords: ["preferences", "settings"],
	},
	{
		id: "appearance-theme",
		section: "general",
		labelKey: "settingsPage.general.appearance.theme",
		descriptionKey: "settingsPage.general.appearance.themeDescription",
		keywords: ["theme", "dark", "light", "appearance", "mode"],
		scrollTarget: "settings-appearance",
	},
	{
		id: "language",
		section: "general",
		labelKey: "settings.language.sectionTitle",
		descriptionKey: "settings.language.sectionDescription",
		keywords: ["language", "locale", "ui language", "transcription language"],
		scrollTarget: "settings-language",
	},
	{
		id: "notifications",
		section: "notifications",
		labelKey: "settingsPage.general.notifications.title",
		descriptionKey: "settingsPage.general.notifications.description",
		keywords: ["notifications", "alerts", "meeting detection notify"],
		scrollTarget: "settings-notifications",
	},
	{
		id: "dictation-destination",
		section: "hotkeys",
		labelKey: "settingsPage.general.dictationDestination.title",
		keywords: ["dictation destination", "note", "paste mode", "target note"],
		scrollTarget: "settings-dictation-destination",
	},
	{
		id: "floating-icon",
		section: "general",
		labelKey: "settingsPage.general.floatingIcon.title",
		descriptionKey: "settingsPage.general.floatingIcon.description",
		keywords: ["floating icon", "overlay", "auto hide", "panel"],
		scrollTarget: "settings-floating-icon",
	},
	{
		id: "startup",
		section: "general",
		labelKey: "settingsPage.general.startup.title",
		descriptionKey: "settingsPage.general.startup.description",
		keywords: ["startup", "launch", "login", "minimized", "autostart"],
		scrollTarget: "settings-startup",
	},
	{
		id: "microphone",
		section: "general",
		labelKey: "settingsPage.general.microphone.title",
		descriptionKey: "settingsPage.general.microphone.description",
		keywords: ["microphone", "mic", "input device", "audio input"],
		scrollTarget: "settings-microphone",
	},
	{
		id: "sound-effects",
		section: "hotkeys",
		labelKey: "settingsPage.general.soundEffects.title",
		keywords: ["sound", "audio cues", "dictation sounds"],
		scrollTarget: "settings-sound-effects",
	},
	{
		id: "hotkeys",
		section: "hotkeys",
		labelKey: "settingsModal.sections.hotkeys.label",
		descriptionKey: "settingsModal.sections.hotkeys.description",
		keywords: ["hotkey", "shortcut", "shortcuts", "keyboard", "push to talk", "tap", "activation"],
		scrollTarget: "settings-hotkeys",
	},
	{
		id: "dictation-hotkey",
		section: "hotkeys",
		labelKey: "settingsPage.general.hotkey.title",
		descriptionKey: "settingsPage.general.hotkey.description",
		keywords: ["dictation hotkey", "record", "globe", "fn"],
		scrollTarget: "settings-hotkeys",
	},
	{
		id: "cancel-shortcut",
		section: "hotkeys",
		labelKey: "settingsPage.general.cancelHotkey.title",
		descriptionKey: "settingsPage.general.cancelHotkey.description",
		keywords: ["cancel", "escape", "abort", "stop dictation", "discard"],
		scrollTarget: "settings-cancel-hotkey",
	},
	{
		id: "meeting-hotkey",
		section: "hotkeys",
		labelKey: "settingsPage.general.meetingHotkey.title",
		descriptionKey: "settingsPage.general.meetingHotkey.description",
		keywords: ["meeting hotkey", "meeting shortcut"],
		scrollTarget: "settings-meeting-hotkey",
	},
	{
		id: "model-selection",
		section: "modelSelection",
		labelKey: "settingsModal.sections.modelSelection.label",
		descriptionKey: "settingsModal.sections.modelSelection.description",
		keywords: ["models", "ai", "provider"],
	},
	{
		id: "speech-to-text",
		section: "modelSelection",
		labelKey: "settingsPage.modelSelection.tabs.stt",
		descriptionKey: "settingsPage.modelSelection.appliesToStt",
		keywords: ["speech to text", "stt", "whisper", "parakeet", "transcription", "asr", "nvidia"],
		modelSubTab: "stt",
	},
	{
		id: "language-models",
		section: "modelSelection",
		labelKey: "settingsPage.modelSelection.tabs.llm",
		descriptionKey: "settingsPage.modelSelection.appliesToLlm",
		keywords: ["llm", "openai", "claude", "anthropic", "gemini", "api key", "reasoning", "cleanup"],
		modelSubTab: "llm",
	},
	{
		id: "speaker-detection",
		section: "modelSelection",
		labelKey: "settings.meeting.speakerDetection.title",
		keywords: ["speaker", "diarization", "who spoke"],
		modelSubTab: "stt",
	},
	{
		id: "vesktasks",
		section: "vesktasks",
		labelKey: "settingsModal.sections.vesktasks.label",
		descriptionKey: "settingsModal.sections.vesktasks.description",
		keywords: ["tasks", "automation", "vesk", "actions", "notes tasks"],
	},
	{
		id: "privacy-data",
		section: "privacyData",
		labelKey: "settingsModal.sections.privacyData.label",
		descriptionKey: "settingsModal.sections.privacyData.description",
		keywords: ["privacy", "data", "analytics"],
		scrollTarget: "settings-privacy",
	},
	{
		id: "storage-mode",
		section: "privacyData",
		labelKey: "settingsPage.privacy.storageMode",
		descriptionKey: "settingsPage.privacy.storageModeDescription",
		keywords: ["storage", "local", "cloud sync", "backup", "storage mode"],
		scrollTarget: "settings-privacy",
	},
	{
		id: "audio-retention",
		section: "privacyData",
		labelKey: "settingsPage.privacy.audioRetention",
		descriptionKey: "settingsPage.privacy.audioRetentionDescription",
		keywords: ["audio retention", "delete audio", "keep recordings"],
		scrollTarget: "settings-audio-retention",
	},
	{
		id: "permissions",
		section: "privacyData",
		labelKey: "settingsPage.permissions.title",
		descriptionKey: "settingsPage.permissions.description",
		keywords: ["permissions", "accessibility", "microphone permission", "system audio"],
		scrollTarget: "settings-permissions",
	},
	{
		id: "system",
		section: "system",
		labelKey: "settingsModal.sections.system.label",
		descriptionKey: "settingsModal.sections.system.description",
		keywords: ["system", "about"],
	},
	{
		id: "updates",
		section: "system",
		labelKey: "settingsPage.general.updates.title",
		keywords: ["update", "version", "download", "install", "check for updates"],
		scrollTarget: "settings-updates",
	},
	{
		id: "developer",
		section: "system",
		labelKey: "settingsPage.developer.dataManagementTitle",
		descriptionKey: "settingsPage.developer.dataManagementDescription",
		keywords: ["developer", "debug", "reset", "logs", "cache"],
		scrollTarget: "settings-developer",
	},
	{
		id: "about",
		section: "system",
		labelKey: "settingsPage.about.title",
		descriptionKey: "settingsPage.about.description",
		keywords: ["about", "license", "open source", "attribution"],
		scrollTarget: "settings-about",
	},
];
