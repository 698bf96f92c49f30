// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { type ControlPanelView, isViewAdmitted } from "./views.ts";

const everything = { isAdvanced: true, hasCalendar: true, isDevelopment: true };
test.each<[string, ControlPanelView, object, boolean]>([
	["the health view in advanced mode", "dashboard", {}, true],
	["the health view otherwise", "dashboard", { isAdvanced: false }, false],
	["the calendar with an account", "calendar", {}, true],
	["the calendar without one", "calendar", { hasCalendar: false }, false],
	["a view still to come", "dashboard", { isDevelopment: false }, false],
	["the notes", "personal-notes", { isAdvanced: false, hasCalendar: false, isDevelopment: false }, true],
])("%s", (_case, view, change, expected) => {
	expect(isViewAdmitted(view, { ...everything, ...change })).toBe(expected);
});
