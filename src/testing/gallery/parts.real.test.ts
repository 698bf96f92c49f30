/*
 * Drives the gallery with real key presses and checks where the focus, the highlight and the open
 * popups end up. The tests share one application and one gallery window, so what one of them
 * chooses or stores is still there for the next. Keys go through `xdotool` to the desktop, while
 * the state is read by running expressions in the page. The two aren't synchronised, so a step
 * waits for its visible result before the next key is sent.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { sharedApp, type TestApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";
import { openGallery } from "./openGallery.ts";

let app: TestApp;
let gallery: Awaited<ReturnType<typeof openGallery>>;
beforeAll(async () => {
	app = await sharedApp();
	gallery = await openGallery(app);
});
afterAll(() => gallery.close());
// No test inherits the focused element of the one before. `page` is declared further down, which
// works because the hooks run only after the module has been evaluated.
beforeEach(() => page("document.activeElement.blur()"));

const page = <T>(expression: string) => gallery.page<T>(expression);
const press = (...keys: string[]) => app.desktop.run("xdotool", "key", "--delay", "60", ...keys);
/** The text of the first element that is seen. */
const shown = (selector: string) =>
	page<string | undefined>(`[...document.querySelectorAll(${JSON.stringify(selector)})]
		.find((one) => one.checkVisibility({ visibilityProperty: true }))?.textContent`);
/**
 * Matches the end of the text, so a button with something in front of its name is found too. The
 * first match in the document wins, and without one the expression throws.
 */
const focus = (name: string) =>
	page(`[...document.querySelectorAll("button")].find((one) => one.textContent.endsWith("${name}")).focus()`);
const hasFocus = (name: string) =>
	until(() => page(`document.activeElement.textContent.endsWith("${name}")`), `the focus on ${name}`);
/**
 * While no row is highlighted `shown` gives undefined, and the `?.` turns that into another try
 * instead of an error.
 */
const highlights = (name: string) =>
	until(async () => (await shown("[role=option][data-highlighted]"))?.endsWith(name), `${name} highlighted`);
/**
 * An element that remains in the document but can't be seen counts as gone, because `shown` skips
 * it.
 */
const isClosed = (selector: string) =>
	until(async () => (await shown(selector)) === undefined, `${selector} gone`);

test("a list begins at the chosen row, walks round, and closes with each way out", async () => {
	await focus("Small");
	await press("Return");
	await highlights("Small");
	await press("Return");
	await isClosed("[role=listbox]");
	await hasFocus("Small"); // which is still chosen
	await press("Return");
	await highlights("Small");
	// The rows follow each other as Small, Turbo, Tiny when walking round: two steps down from
	// Small reach Tiny, and one step up from there is Turbo.
	await press("Down", "Down");
	await highlights("Tiny");
	await press("Up");
	await highlights("Turbo");
	// Tab leaves while Turbo is merely highlighted. The list has to close without taking it over,
	// so a select still reads Small afterwards.
	await press("Tab");
	await isClosed("[role=listbox]");
	expect(await page("[...document.querySelectorAll('.select')].map((one) => one.textContent)")).toContain(
		"Small",
	);
});

test("a long list is searched, and forgets the query", async () => {
	await focus("Auto-detect");
	await press("Return");
	await highlights("Auto-detect");
	// Typed in capitals, so German is found only if the search ignores case.
	await app.desktop.run("xdotool", "type", "GER");
	await highlights("German");
	await press("Return");
	await hasFocus("German");
	await press("Return");
	await highlights("German");
	await app.desktop.run("xdotool", "type", "xyz");
	await until(async () => (await shown("[role=dialog]")) === "No languages found");
	await press("Escape");
	await isClosed("[role=dialog]");
	// Return opens the list again without a new call of `focus`, so Escape must have given the
	// focus back to the button. German could not be highlighted if `xyz` still filtered the rows.
	await press("Return");
	await highlights("German");
	await press("Escape");
});

test("dialogs give the focus back, and Escape closes what is on top", async () => {
	await focus("Message");
	await press("Return");
	await hasFocus("OK");
	await press("Return");
	await isClosed("[role=alertdialog]");
	await hasFocus("Message");
	await focus("Question"); // which would delete something
	await press("Return");
	// The message begins at OK, but this question begins at Cancel, so a hasty Return deletes
	// nothing.
	await hasFocus("Cancel");
	await press("Escape");
	await hasFocus("Question");
	await focus("Dialog");
	await press("Return");
	await until(() => page("document.activeElement.matches('.dialog input')"));
	await press("Tab", "Return");
	await highlights("German");
	// Two layers are open here. The first Escape may close only the list, which is why the dialog
	// is looked for before the second one is sent.
	await press("Escape");
	await isClosed("[role=listbox]");
	expect(await shown(".dialog")).toContain("New workspace");
	await press("Escape");
	await hasFocus("Dialog");
});

test("a question asked from a menu gives the focus back to the menu's button", async () => {
	await focus("Menu");
	await press("Return");
	await until(() => page("document.activeElement.role === 'menuitem'"));
	// End goes to the last entry and Return picks it, which asks the question. The entry that had
	// the focus is gone once the question closes, so the focus has to land on the button instead.
	await press("End", "Return");
	await hasFocus("Cancel");
	await press("Escape");
	await isClosed("[role=alertdialog]");
	await hasFocus("Menu");
	expect(await shown("[role=menu]")).toBeUndefined();
});

test("keys walk through a tree, fold it, and enter it from its search field", async () => {
	const leadsTo = async (name: string, ...keys: string[]) => {
		await press(...keys);
		await until(() => page(`document.activeElement.ariaLabel === "${name}"`), name);
	};
	await page("document.querySelector('[placeholder=\"Search the tree\"]').focus()");
	await leadsTo("Kitchen refit", "Down");
	await leadsTo("Choir: autumn programme", "Down", "Down", "Down", "Down");
	// Left folds the first row. Before that, Choir was four steps down from it, and now it is one,
	// so three rows are hidden. Right unfolds them again, and the next Down enters the first of
	// them.
	await leadsTo("Kitchen refit", "Home", "Left");
	await leadsTo("Choir: autumn programme", "Down");
	await leadsTo("Questions for the plasterer", "Home", "Right", "Down");
});

test("Escape keeps what is chosen in a field, and a secret that is not yet stored leaves no trace", async () => {
	// A field that isn't there yields undefined in the page and arrives here as null, which is how
	// the test sees that the key's input has vanished.
	const values = () =>
		page("['Speaker', 'None'].map((name) => document.querySelector(`input[aria-label=${name}]`)?.value)");
	await page("document.querySelector('input[aria-label=Speaker]').focus()");
	await press("Down", "Escape", "Escape");
	await page("document.querySelector('button[aria-label=\"Add API key\"]').click()");
	await app.desktop.run("xdotool", "type", "secret");
	await vi.waitFor(async () => expect(await values()).toEqual(["Ana", "secret"]));
	await press("Escape");
	await until(() => page("document.activeElement.matches('button[aria-label=\"Add API key\"]')"));
	expect(await values()).toEqual(["Ana", null]);
	await press("Return");
	await until(() => page("document.activeElement.matches('input[aria-label=None]')"));
	await app.desktop.run("xdotool", "type", "0123456789");
	await press("Tab", "Tab", "Tab"); // past the two buttons: whoever leaves has meant it
	// The stored key shows its first three and last four characters: `0123456789` becomes
	// `012...6789`, without the `345` between them.
	await until(() => page("document.body.textContent.includes('012...6789')"), "the key stored");
});

test("a name that may be cut at its end keeps the dots of its Ä", async () => {
	// At a font size of 16 pixels, a line height below 20 counts as too low. A line height of
	// `normal` parses to NaN, compares as false and is therefore not reported.
	const isLow = `({ lineHeight, fontSize }) => parseFloat(lineHeight) < 1.25 * parseFloat(fontSize)`;
	const cut = `[...document.querySelectorAll(".truncate")].filter((one) => (${isLow})(getComputedStyle(one)))`;
	expect(await page(`${cut}.map((one) => one.textContent)`)).toEqual([]);
});

test("the overlay is light: nothing of the library for behaviour is loaded", async () => {
	const files = await app.page<string[]>(
		"mainWindow",
		`Promise.all(performance.getEntriesByType("resource").filter(({ name }) => name.endsWith(".js"))
			.map(async ({ name }) => (await (await fetch(name)).text()).includes("base-ui") && name))`,
	);
	// Guards the next expectation, which an empty list of scripts would pass without having
	// checked anything.
	expect(files.length).toBeGreaterThan(2);
	expect(files.filter(Boolean)).toEqual([]);
});
