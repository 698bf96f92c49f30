/*
 * Drives the real app by key presses to check where letters go: into the question while the chat
 * is in front, and not there while the settings lie over it. The steps build on each other, and
 * each `until` waits for the state that the next key needs.
 */
import { test } from "vitest";
import { useKeyboard } from "#testing/keyboard.ts";
import { sharedApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";

test("letters are for the question wherever the keyboard is, but not behind the settings", async () => {
	const app = await sharedApp();
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	const { press } = useKeyboard(() => app, "controlPanelWindow");
	// An element can be active in a window without the keyboard, hence `hasFocus` as well.
	const isInField = "document.hasFocus() && document.activeElement.matches('[data-chat-input]')";
	await until(() => panel("document.querySelector('.statusbar') !== null"), "the control panel");
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
	await panel("document.querySelector('.rail button[aria-label=Chat]').click()");
	await until(() => panel(isInField), "the field for questions");
	await press("ctrl+comma");
	await until(() => panel("document.activeElement.matches('.settings [aria-current]')"), "the settings");
	await press("x", "Escape");
	await until(() => panel("document.querySelector('.settings') === null"), "the chat behind them");
	await until(() => panel(isInField), "its field again");
	// Leaves the focus on the body, so the next letter has to be passed on to the field.
	await panel("document.activeElement.blur()");
	await press("y");
	// Exactly "y": an "x" that had slipped through behind the settings would stand before it.
	await until(() => panel("document.activeElement.value === 'y'"), "a letter for the question");
	await press("BackSpace");
	await panel("document.querySelector('.rail button[aria-label=Notes]').click()");
});
