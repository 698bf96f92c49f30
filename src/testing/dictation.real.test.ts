import { chmodSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import type { ShellPage } from "#types/shell.ts";
import { buildPageScript } from "./buildScripts.ts";
import { startDesktop, type TestDesktop } from "./testDesktop.ts";
import { startShell, type TestShell } from "./testShell.ts";

let desktop: TestDesktop;
let running: TestShell;
let page: ShellPage;
beforeAll(async () => {
	desktop = await startDesktop();
	// The browser's own microphone, which beeps once a second
	const browser = join(desktop.env.HOME, "browser");
	writeFileSync(browser, '#!/bin/sh\nexec chromium "$@" --use-fake-device-for-media-stream\n');
	chmodSync(browser, 0o755);
	running = await startShell({
		desktop,
		environment: { ...desktop.env, CORVALEN_BROWSER: browser },
		pages: {
			"dictation.html": '<!doctype html><title>Dictation</title><script src="/dictation.js"></script>',
			"dictation.js": await buildPageScript("src/testing/page/dictationPage.ts"),
		},
	});
	page = running.shell.windows.create({ width: 200, height: 100 }).page;
	await page.load("https://app.invalid/dictation.html");
});
afterAll(async () => {
	await running.end();
	await desktop.end();
});

const WEBM = [0x1a, 0x45, 0xdf, 0xa3];
test.each([
	["a microphone's", "", "Heard.", WEBM],
	["a barely audible", "0.0025", "Heard.", WEBM],
	["an inaudible", "0.0015", "NO_SPEECH_DETECTED", []],
])("%s sound reaches the engine or is dropped before it", async (_case, rms, outcome, container) => {
	expect(await page.run(`dictate(${rms})`)).toMatchObject({ outcome, container });
});

test("what was said is gone from the page's memory once it is recognised", async () => {
	await page.run("dictate()");
	await (page as Page).call("HeapProfiler.collectGarbage");
	expect(await page.run("lastCapture.deref() === undefined")).toBe(true);
});

const record = (options: object) => page.run(`recordSession(${JSON.stringify(options)})`);
const STARTED = { hasStarted: true, token: "batch-1", errors: [], isMicrophoneOpen: false };
const NOTHING = { hasStarted: false, hearsComputer: false, token: null, frames: [], isMicrophoneOpen: false };

test("a dictation with speakers brings the microphone into its session, to the last sample", async () => {
	const { frames, ...session } = (await record({})) as { frames: number[] };
	expect(session).toEqual({ ...STARTED, hearsComputer: true, calls: "roots open arm microphone disarm" });
	expect(new Set(frames.slice(0, -1))).toEqual(new Set([1600]));
});

test.each([
	["another recording goes on with it", { alreadyActive: true }, true, "roots open arm microphone"],
	[
		"the microphone is enough",
		{ success: false, systemAudioArmed: false },
		false,
		"roots open arm microphone",
	],
])("the computer's sound: %s", async (_case, arm, hearsComputer, calls) => {
	expect(await record({ answers: { arm } })).toMatchObject({ ...STARTED, hearsComputer, calls });
});

test.each([
	["roots", "roots open close"],
	["open", "roots open close"],
	["arm", "roots open arm close disarm"],
	["microphone", "roots open arm microphone disarm close"],
])("a stop at the start's step %s leaves nothing open", async (stopAt, calls) => {
	expect(await record({ stopAt })).toEqual({ ...NOTHING, errors: [], calls });
});

test("why no session could be opened is said", async () => {
	const answers = { open: { success: false, error: "disk full" } };
	expect(await record({ answers })).toEqual({ ...NOTHING, errors: ["disk full"], calls: "roots open" });
});
