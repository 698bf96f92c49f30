import type { InferenceMode, LocalTranscriptionProvider } from "./inference.ts";
import type { EnterpriseConfig } from "./reasoning.ts";

/** Settings that the main process must know without a window, and changes that it tells windows of. */
export type ActivationMode = "tap" | "push";
export type DictationDestination = "note" | "paste";
export interface DictationTargetOptions {
	pinned?: boolean;
	source?: "explicit" | "remote" | "pin";
}
export type PanelStartPosition = "bottom-right" | "center" | "bottom-left";
export type OverlaySize = "small" | "medium" | "large";

export interface AudioDevice {
	deviceId: string;
	label: string;
	isBuiltIn: boolean;
}
export interface MicrophoneChoice {
	preferBuiltInMic: boolean;
	/** Empty for none. */
	selectedMicDeviceId: string;
}
/** What the tray's menu shows as chosen. */
export interface TrayChoices extends MicrophoneChoice {
	dictationDestination: DictationDestination;
	dictationTargetNoteId: number | null;
}

export type SettingUpdate =
	| {
			key: "dictationTargetNoteId";
			value: number | null;
			/** "explicit": the user chose it, an open control panel follows to the note. "pin": only its pin was set or taken away. */
			source: "explicit" | "remote" | "pin";
	  }
	| { key: "dictationTargetPinned" | "preferBuiltInMic" | "notifyRecordingStarted"; value: boolean }
	| { key: "dictationDestination"; value: DictationDestination }
	| { key: "activationMode"; value: ActivationMode }
	| { key: "selectedMicDeviceId" | "dictationKey"; value: string };

/** Which local engines are worth starting before they are asked for. */
export interface StartupPreferences {
	useLocalWhisper: boolean;
	localTranscriptionProvider: LocalTranscriptionProvider;
	model?: string;
	cleanupProvider: string;
	/** Only of local providers, like `dictationAgentModel`. */
	cleanupModel?: string;
	dictationAgentProvider: string;
	dictationAgentModel?: string;
}

/** What the settings say of the language model. */
export interface TextChoice {
	mode?: InferenceMode;
	provider?: string;
	model?: string;
	cloudMode?: string;
	cloudBaseUrl?: string;
	remoteUrl?: string;
	isSignedIn?: boolean;
}
/** How brews that run without a window are made. */
export interface NoteFormattingPreferences
	extends TextChoice,
		Omit<EnterpriseConfig, "bedrockAccessKeyId" | "bedrockSecretAccessKey" | "bedrockSessionToken"> {
	disableThinking?: boolean;
	customDictionary?: string[];
	uiLanguage?: string;
	autoGenerateNoteTitle?: boolean;
	autoBrewNewNotesDefault?: boolean;
	brewContextIncludePriorBrews?: boolean;
	brewContextIncludeLinkedChat?: boolean;
	brewContextPriorBrewCount?: number;
	brewContextBudgetPercent?: number;
}

/** Where the dictation pill stands within the overlay's page. */
export interface OverlayHitRect {
	x: number;
	y: number;
	width: number;
	height: number;
	viewWidth: number;
	viewHeight: number;
}
