export type SettingsNavSection =
	| "account"
	| "general"
	| "hotkeys"
	| "modelSelection"
	| "vesktasks"
	| "notifications"
	| "privacyData"
	| "system";
/** A tab of the section that chooses models. */
export type ModelSubTab = "stt" | "llm";

/** A place in the settings. */
export interface SettingsSectionTarget {
	/** A name that is no section is kept: nothing is shown then, rather than another section. */
	section: string;
	/** The id of the block to scroll to. */
	scrollTarget?: string;
	modelSubTab?: ModelSubTab;
}
