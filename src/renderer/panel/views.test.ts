// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { ControlPanelView } from "#renderer/windows/panelStore.ts";
import { isViewAdmitted } from "./views.ts";

const everything = { isAdvanced: true, hasCalendar: true };
test.each<[string, ControlPanelView, object, boolean]>([
	["the health view in advanced mode", "dashboard", {}, true],
	["the health view otherwise", "dashboard", { isAdvanced: false }, false],
	["the calendar with an account", "calendar", {}, true],
	["the calendar without one", "calendar", { hasCalendar: false }, false],
	["the notes", "personal-notes", { isAdvanced: false, hasCalendar: false }, true],
	["the history", "transcriptions", {}, false],
	["the upload", "upload", {}, false],
	["the meetings", "meetings", {}, false],
	["the dictionary", "dictionary", {}, true],
])("%s", (_case, view, change, expected) => {
	expect(isViewAdmitted(view, { ...everything, ...change })).toBe(expected);
});
