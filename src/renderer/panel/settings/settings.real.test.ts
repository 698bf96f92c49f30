/*
 * Drives the settings by keyboard alone: open them, search for a word, go to the result and close
 * them again. Each step waits for the page to show its effect before the next keys are sent, since
 * keys pressed too early would land on the wrong element.
 */
import { test } from "vitest";
import { useKeyboard } from "#testing/keyboard.ts";
import { sharedApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";

test("a word typed into the settings brings its block to the top, and the keyboard goes on there", async () => {
	const app = await sharedApp();
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	const { press, type } = useKeyboard(() => app);
	// The id if the element has one, otherwise its role: the search field answers "combobox", the
	// block found answers "settings-cancel-hotkey".
	const focus = () => panel<string>("document.activeElement.id || document.activeElement.role");
	await until(() => panel("document.querySelector('.statusbar') !== null"));
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
	await press("ctrl+comma");
	await until(() => panel("document.activeElement.matches('[data-section-id=general]')"));
	await press("shift+Tab", "shift+Tab"); // past the account
	await until(async () => (await focus()) === "combobox", "the search");
	await type("cancel");
	await until(() => panel("document.querySelector('[data-result-index]') !== null"));
	await press("Return");
	await until(async () => (await focus()) === "settings-cancel-hotkey");
	const distance = () =>
		panel<number>(`document.activeElement.getBoundingClientRect().top -
			document.activeElement.closest(".content").getBoundingClientRect().top`);
	// Polled, because the block may still be scrolling when it gets the focus.
	await until(async () => (await distance()) <= 20);
	await press("Escape");
	await until(() => panel("document.querySelector('.settings') === null"));
});
