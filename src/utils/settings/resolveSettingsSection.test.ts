/*
 * Checks that the name of a place leads to its section and, where it has one, to a tab or a spot
 * to scroll to.
 */
import { expect, test } from "vitest";
import { resolveSettingsSection } from "./resolveSettingsSection.ts";

// Two odd names stay whole: ":llm" has nothing before its colon, and "constructor" must not find
// what plain objects inherit.
test.each([
	[undefined, { section: "general" }],
	["", { section: "general" }],
	["vesktasks", { section: "vesktasks" }],
	["hotkeys", { section: "hotkeys", scrollTarget: "settings-hotkeys" }],
	["permissions", { section: "privacyData", scrollTarget: "settings-permissions" }],
	["speechToText", { section: "modelSelection", modelSubTab: "stt" }],
	["meetings", { section: "modelSelection" }],
	["modelSelection:llm", { section: "modelSelection", modelSubTab: "llm" }],
	["aiModels:stt", { section: "modelSelection", modelSubTab: "stt" }],
	["modelSelection:other", { section: "modelSelection" }],
	["privacy:stt", { section: "privacyData" }],
	[":llm", { section: ":llm" }],
	["constructor", { section: "constructor" }],
])("%s", (place, target) => {
	expect(resolveSettingsSection(place)).toEqual(target);
});
