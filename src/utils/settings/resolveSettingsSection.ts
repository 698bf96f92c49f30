/*
 * Turns the name of a place into the section to open, with a tab or a scroll target where there is
 * one. Without a colon the whole name is looked up; otherwise the part before it finds the section
 * and the part after it may pick a tab. A name that the table lacks is passed on as the section
 * itself.
 */
import type { SettingsSectionTarget } from "#config/settingsSections.ts";

/** What notices, menus and links call places in the settings, where it isn't the section's own name. */
const PLACES = new Map<string, SettingsSectionTarget>(
	Object.entries({
		aiModels: { section: "modelSelection", modelSubTab: "llm" },
		agentConfig: { section: "modelSelection" },
		agentMode: { section: "modelSelection" },
		intelligence: { section: "modelSelection", modelSubTab: "llm" },
		meetings: { section: "modelSelection" },
		prompts: { section: "modelSelection" },
		transcription: { section: "modelSelection", modelSubTab: "stt" },
		speechToText: { section: "modelSelection", modelSubTab: "stt" },
		llms: { section: "modelSelection", modelSubTab: "llm" },
		providers: { section: "modelSelection" },
		softwareUpdates: { section: "system", scrollTarget: "settings-updates" },
		developer: { section: "system", scrollTarget: "settings-developer" },
		privacy: { section: "privacyData", scrollTarget: "settings-privacy" },
		permissions: { section: "privacyData", scrollTarget: "settings-permissions" },
		preferences: { section: "general" },
		appearance: { section: "general", scrollTarget: "settings-appearance" },
		hotkeys: { section: "hotkeys", scrollTarget: "settings-hotkeys" },
		notifications: { section: "notifications", scrollTarget: "settings-notifications" },
	}),
);

/** Takes a section's name or another of its names; "modelSelection:llm" names a tab as well. */
export function resolveSettingsSection(place = ""): SettingsSectionTarget {
	const colon = place.indexOf(":");
	// Below 1 means no colon or nothing in front of it, so ":llm" counts as a name.
	if (colon < 1) return PLACES.get(place) ?? { section: place || "general" };
	const [name, tab] = [place.slice(0, colon), place.slice(colon + 1)];
	// Only the section is taken from the entry, not its tab: "aiModels:stt" opens "stt", although
	// `aiModels` alone stands for "llm".
	const { section } = PLACES.get(name) ?? { section: name };
	const hasTab = section === "modelSelection" && (tab === "stt" || tab === "llm");
	return hasTab ? { section, modelSubTab: tab } : { section };
}
