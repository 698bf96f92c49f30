/*
 * Runs dictation and recording code in a Chromium whose microphone is simulated, and compares what
 * the page reports. One desktop, shell and page are set up once and shared by the tests, which
 * send their expressions through page.run. There, dictate makes a single dictation, while
 * recordSession plays a session whose steps can be refused or stopped.
 */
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
	// With exec the browser takes the place of the shell process, so a signal to the started
	// process reaches the browser itself.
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
	// The sound level is pasted in as source text, so a row runs dictate(0.0025), for example.
	// Arrays have to match in full, which means that an inaudible sound must leave an empty
	// container.
	expect(await page.run(`dictate(${rms})`)).toMatchObject({ outcome, container });
});

test("what was said is gone from the page's memory once it is recognised", async () => {
	await page.run("dictate()");
	// The words are out before the dictation has put its things away
	await expect
		.poll(async () => {
			// A weak reference is cleared only by a collection, so each poll forces one before it
			// looks.
			await (page as Page).call("HeapProfiler.collectGarbage");
			return page.run("lastCapture.deref() === undefined");
		})
		.toBe(true);
});

const record = (options: object) => page.run(`recordSession(${JSON.stringify(options)})`);
const SESSION = { failure: null, token: "batch-1", isMicrophoneOpen: false };
const NOTHING = { failure: null, token: null, told: [], frames: [], isMicrophoneOpen: false };

test("a recording brings the microphone into its session, to the last sample", async () => {
	const { frames, ...session } = (await record({})) as { frames: number[] };
	expect(session).toEqual({ ...SESSION, told: ["system audio"], calls: "open arm microphone" });
	// The last frame may be short and is left out: [1600, 1600, 700] gives {1600}. Without a full
	// frame the set is empty and the comparison fails.
	expect(new Set(frames.slice(0, -1))).toEqual(new Set([1600]));
});

test("the microphone is enough, and so is the computer's sound, but nothing is not", async () => {
	const [arm, microphone] = [{ success: false, error: "busy" }, {}];
	expect(await record({ answers: { arm } })).toMatchObject({
		...SESSION,
		told: ["notes.capture.systemAudioLost.title"],
	});
	expect(await record({ answers: { microphone } })).toMatchObject({
		...SESSION,
		told: ["system audio", "notes.capture.microphoneLost.title"],
	});
	// With both sources refused, the session that was already opened has to be closed again.
	const { failure, calls } = (await record({ answers: { arm, microphone } })) as Record<string, string>;
	expect([failure, calls]).toEqual(["Error: No microphone", "open arm microphone close"]);
});

test("a microphone that is pulled out is missed, and the next one goes on in its place", async () => {
	const told = ["system audio", "notes.capture.microphoneLost.title"];
	expect(await record({ pullsOut: true })).toMatchObject({ ...SESSION, told });
});

test.each([
	["open", "open close"],
	["arm", "open arm close microphone"],
	["microphone", "open arm microphone close"],
])("a stop at the start's step %s leaves nothing open", async (stopAt, calls) => {
	// After a stop at "arm" the microphone is still asked for once the session is closed, so
	// isMicrophoneOpen has to show that it was let go.
	expect(await record({ stopAt })).toEqual({ ...NOTHING, calls });
});

test("why no session could be opened is said", async () => {
	const answers = { open: { success: false, error: "disk full" } };
	expect(await record({ answers })).toEqual({ ...NOTHING, failure: "Error: disk full", calls: "open" });
});
