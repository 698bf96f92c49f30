/*
 * Starts the application once on a test desktop, goes through the chosen scenes in the order of
 * SCENES and writes a light and a dark PNG of those that show something. Code runs in three
 * places: here, inside the application through app.main, and inside the page as source text, so
 * helpers for the latter two can use just their arguments and what is global there. Message boxes
 * are found as the active window of the desktop instead, having no page to ask. Windows, settings
 * and notes stay between scenes, so what one leaves behind meets the next.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { SUPPORTED_UI_LANGUAGES } from "#locales/uiLanguages.ts";
import type { Start } from "#main/start.ts";
import { buildGallery } from "#testing/gallery/buildGallery.ts";
import { speak } from "#testing/standInWhisper.ts";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";
import type { Size } from "#types/shell.ts";
import { demo } from "./demoData.ts";
import type { Scene } from "./scene.ts";
import { SCENES } from "./scenes.ts";

/** Grounds for windows that let the desktop shine through. */
const THEMES = { light: "#dfe4e2", dark: "#20262c" };
const FOLDER = "look";

const isLanguage = (word: string) => SUPPORTED_UI_LANGUAGES.some((language) => language === word);

/**
 * Writes pictures of the named scenes, or of all; a language among the names is spoken in them. Answers whether each of
 * them had something to show.
 */
export async function look(words: string[], say: (line: string) => void): Promise<boolean> {
	// With "panel de", where "de" is a supported language, names is ["panel"] and the language
	// "de". A second language would be dropped from the names but not used.
	const names = words.filter((word) => !isLanguage(word));
	const UI_LANGUAGE = words.find(isLanguage) ?? "en";
	// "panel" takes "panel" and "panel-small"; "pan" takes nothing, because the dash is part of
	// the comparison.
	const isWanted = ({ name }: Scene) =>
		names.length === 0 || names.some((wanted) => name === wanted || name.startsWith(`${wanted}-`));
	const scenes = SCENES.filter(isWanted);
	if (scenes.length === 0) {
		const known = new Set(SCENES.map(({ name }) => name.split("-")[0]));
		throw new Error(`There is no window of this name. Known: ${[...known].join(", ")}`);
	}
	mkdirSync(FOLDER, { recursive: true });
	const desktop = await startDesktop();
	try {
		await desktop.run("xdotool", "mousemove", "0", "0"); // else something is hovered
		const app = await startApp({ desktop, env: { START_MINIMIZED: "true", UI_LANGUAGE } });
		let noteId = 0;
		let isComplete = true;
		for (const scene of scenes) {
			// The notes are made as late as possible, so that isEmpty scenes at the head of the
			// list still find none. noteId 0 means that this has not happened yet.
			if (!scene.isEmpty && noteId === 0) {
				noteId = await app.main(demo.fill, demo.content, speak("This is how a recording sounds."));
				await app.main(({ made }) => made.windowManager.controlPanelWindow?.destroy()); // which knows no notes
			}
			const isShown = await (scene.isBox ? photographBox : photograph)(app, scene, noteId);
			say(isShown ? `${FOLDER}/${scene.name}.light.png, .dark.png` : `${scene.name}: the window is empty`);
			// Stays false after one empty window, while the loop goes on to the remaining scenes.
			isComplete &&= isShown;
		}
		await app.quit();
		return isComplete;
	} finally {
		await desktop.end();
	}
}

async function photograph(app: TestApp, scene: Scene, noteId: number): Promise<boolean> {
	const { name, query, open, size, resized, act, shows = null, isFrozen = false } = scene;
	const page = scene.isGallery ? await buildGallery() : "";
	if (open) await app.main(open, noteId);
	if (size) await app.main(openPage, page, query, size);
	const inPage = <T>(script: string) => app.main(runInPage, query, script) as Promise<T>;
	// The function travels as its own source text. JSON.stringify quotes the selector and turns a
	// missing one into null.
	const wait = `(${waitForContent.toString()})(${JSON.stringify(shows)}, ${isFrozen})`;
	if (!(await inPage<boolean>(wait))) return false;
	if (resized) {
		await app.main(resize, query, resized);
		// The page learns of its new size some time after setBounds, and a script in act should
		// meet the final layout.
		await until(() => inPage(`innerWidth === ${resized.width}`));
	}
	if (act) {
		await inPage(act);
		await inPage(`(${waitForContent.toString()})(null, ${isFrozen})`);
	}
	if (scene.isLarge) await app.main(enlarge, query, resized ?? null);
	for (const [theme, ground] of Object.entries(THEMES)) {
		await inPage(`(${showTheme.toString()})("${theme}", "${ground}")`);
		const png = await app.main(capture, query);
		writeFileSync(join(FOLDER, `${name}.${theme}.png`), Buffer.from(png, "base64"));
	}
	// The next scene may find the same window by its query and would otherwise inherit the
	// enlargement.
	if (scene.isLarge) await app.main(enlarge, query, null);
	return true;
}

/** It is dressed when it opens, so that each theme has its own. */
async function photographBox(app: TestApp, { name, open }: Scene): Promise<boolean> {
	// xdotool fails while no window is active; that counts as an empty id.
	const active = () => app.desktop.run("xdotool", "getactivewindow").catch(() => "");
	for (const [theme, ground] of Object.entries(THEMES)) {
		await app.main(runInEachPage, `(${showTheme.toString()})("${theme}", "${ground}")`);
		const before = await active();
		await app.main(open as NonNullable<Scene["open"]>, 0);
		// Waits for an id that is neither the earlier one nor empty, which is then the box.
		const box = await until(async () => (await active()) !== before && active());
		await new Promise((next) => setTimeout(next, 500)); // no page tells when it is drawn
		await app.desktop.run("import", "-window", box, join(FOLDER, `${name}.${theme}.png`));
		await app.desktop.run("xdotool", "key", "Escape");
		// Otherwise the second round could take the closing box for the window that was active
		// before.
		await until(async () => (await active()) !== box);
	}
	return true;
}

// ---- inside the application: only arguments are known

async function openPage({ shell }: Start, page: string, query: string, size: Size): Promise<void> {
	const window = shell.windows.create(size);
	window.show();
	await window.page.load(`https://app.invalid/${page}?${query}`);
}

function resize({ shell }: Start, query: string, size: Size): void {
	const window = shell.windows.all().find(({ page }) => new URL(page.url).search.startsWith(`?${query}`));
	window?.unmaximize();
	window?.setBounds(size);
}

function runInPage({ shell }: Start, query: string, script: string): Promise<unknown> {
	const window = shell.windows.all().find(({ page }) => {
		const { search } = new URL(page.url);
		// An empty query is compared exactly, since every address with parameters starts with "?".
		return query ? search.startsWith(`?${query}`) : search === "";
	});
	return window ? window.page.run(script) : Promise.reject(new Error(`No window shows "${query}"`));
}

/** Half as many pixels, each twice as large; without a size as it was. */
async function enlarge({ shell }: Start, query: string, size: Size | null): Promise<void> {
	const window = shell.windows.all().find(({ page }) => new URL(page.url).search.startsWith(`?${query}`));
	const page = window?.page as unknown as { call(method: string, params: object): Promise<void> };
	if (!size) return page.call("Emulation.clearDeviceMetricsOverride", {});
	// A size of 1280 by 800 is laid out as 640 by 400, with two device pixels to each CSS pixel.
	const half = { width: size.width / 2, height: size.height / 2 };
	await page.call("Emulation.setDeviceMetricsOverride", { ...half, deviceScaleFactor: 2, mobile: false });
	await new Promise((next) => setTimeout(next, 600)); // the panel's columns follow slowly
}

async function runInEachPage({ shell }: Start, script: string): Promise<void> {
	await Promise.all(shell.windows.all().map(({ page }) => page.run(script)));
}

async function capture({ shell }: Start, query: string): Promise<string> {
	const window = shell.windows.all().find(({ page }) => {
		const { search } = new URL(page.url);
		return query ? search.startsWith(`?${query}`) : search === "";
	});
	const page = window?.page as unknown as {
		call<T>(method: string, params: object): Promise<T>;
		run(script: string): Promise<{ width: number; height: number; isLong: boolean }>;
	};
	const { isLong, ...size } = await page.run(`(({ scrollWidth: width, scrollHeight: height }) =>
		({ width, height, isLong: height > innerHeight }))(document.documentElement)`);
	// A popout 420 wide comes out at 840, while a panel of 1280 keeps its width.
	const clip = { x: 0, y: 0, ...size, scale: size.width < 600 ? 2 : 1 }; // overlay and notices are small
	const options = { captureBeyondViewport: isLong, clip };
	return (await page.call<{ data: string }>("Page.captureScreenshot", options)).data;
}

// ---- inside the page

/** Answers false when nothing has come after some seconds. */
async function waitForContent(selector: string | null, isFrozen: boolean): Promise<boolean> {
	const pause = (ms: number) => new Promise((next) => setTimeout(next, ms));
	const isThere = () =>
		selector
			? document.querySelector(selector) !== null
			: document.body.innerText.trim() !== "" || document.querySelector("#root svg, #root img") !== null;
	for (let waited = 0; !isThere(); waited += 10) {
		if (waited > (selector ? 10_000 : 2000)) return false; // the panel comes after its splash
		await pause(10);
	}
	// Timer ids count upwards, so a fresh one is the highest, and clearing down from it reaches
	// the earlier ones. Intervals share these ids and stop too.
	if (isFrozen) for (let id = Number(setTimeout(() => {})); id > 0; id--) clearTimeout(id);
	else {
		let changedAt = performance.now();
		const observer = new MutationObserver(() => {
			changedAt = performance.now();
		});
		observer.observe(document, { subtree: true, childList: true, characterData: true });
		// Ends after 150 ms without a change, or after 100 turns of 20 ms, about two seconds, so
		// that a page in constant motion still gets its picture.
		for (let turn = 0; turn < 100 && performance.now() - changedAt < 150; turn++) await pause(20);
		observer.disconnect();
	}
	return true;
}

/** As if another window had changed the setting; answers once the colours have arrived. */
async function showTheme(theme: string, ground: string): Promise<void> {
	localStorage.theme = theme;
	const change = { key: "theme", newValue: theme, storageArea: localStorage };
	// Browsers send storage events to other documents, not to the one that wrote, so it is
	// dispatched by hand.
	dispatchEvent(new StorageEvent("storage", change));
	// Colour transitions start once the new styles are applied; looking for animations before that
	// would miss them.
	await new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next)));
	// Endless animations have an infinite endTime, and waiting for them would hang.
	const isEnding = ({ effect }: Animation) => Number.isFinite(effect?.getComputedTiming().endTime);
	const ends = document.getAnimations().filter(isEnding);
	await Promise.allSettled(ends.map(({ finished }) => finished));
	const { documentElement: root, body } = document;
	// The ground of the previous theme must go first, or the root would no longer count as clear
	// and keep the light colour in the dark picture.
	root.style.background = "";
	const isClear = (element: Element) => getComputedStyle(element).backgroundColor === "rgba(0, 0, 0, 0)";
	if (isClear(root) && isClear(body)) root.style.background = ground;
}
