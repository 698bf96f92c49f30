/*
 * Runs the real detector against a small shell script that stands in for the native listener. The
 * script prints whatever a test appends to a file, so lines take the same way through process,
 * pipe and parser as in the application. What the detector reports is collected as short texts,
 * which each call of hear waits for, returns and clears.
 */
import { appendFileSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { AudioActivityDetector } from "./audioActivityDetector.ts";

let detector: AudioActivityDetector;
afterEach(() => detector.stop());

/** A listener that says what is written into a file. */
function openDetector(isSignedIn: () => boolean = () => true) {
	const appPath = temporaryFolder();
	const folder = join(appPath, "resources", "bin");
	mkdirSync(folder, { recursive: true });
	const lines = join(folder, "lines");
	writeFileSync(lines, "");
	const program = join(folder, "macos-mic-listener");
	// Reading from the first line on means that nothing is lost if a test writes before tail is
	// running. With exec, tail takes the place of the shell, so ending the process ends tail too.
	writeFileSync(program, `#!/bin/sh\necho "$*" > ${lines}.args\nexec tail -n +1 -f ${lines}\n`, {
		mode: 0o755,
	});
	const app = { appPath, resourcesPath: null };
	detector = new AudioActivityDetector({ app, isSignedIn, platform: "darwin", log: silentLog });
	const told: string[] = [];
	const start = () =>
		detector.start({
			onCall: ({ app, adHoc }) => void told.push(adHoc ? `${app} in a browser` : app),
			onCallEnded: (app) => void told.push(`${app} ended`),
		});
	start();
	/** Ends with a call of its own, so that one knows when all of it was heard. */
	const hear = async (...said: string[]) => {
		appendFileSync(lines, `${said.join("\n")}\nMIC_START 99 net.whatsapp.WhatsApp\nMIC_STOP 99\n`);
		// The closing call is also noticed when nobody is signed in, because ends are reported
		// even for calls that weren't offered.
		await vi.waitFor(() => expect(told.at(-1)).toBe("whatsapp ended"));
		return told.splice(0).filter((line) => !line.startsWith("whatsapp"));
	};
	return { hear, start };
}

test("one call is offered once, however often its application opens the microphone", async () => {
	const { hear } = openDetector();
	const call = await hear("MIC_START 1 com.microsoft.teams2", "MIC_START 2 com.microsoft.teams2.helper");
	expect(call).toEqual(["teams"]);
	// Process 2 still holds the microphone for the same application, so the end of process 1 isn't
	// the end of the call. The other three lines concern an unknown process, no process, and an
	// application that isn't followed.
	expect(await hear("MIC_STOP 1", "MIC_STOP 7", "MIC_ACTIVE", "MIC_START 5 com.apple.Siri")).toEqual([]);
	expect(await hear("MIC_STOP 2", "MIC_START 3 com.google.Chrome.helper")).toEqual([
		"teams ended",
		"chrome in a browser",
	]);
});

test("who has just declined isn't asked about other calls, nor who is signed out; their ends are known", async () => {
	let isSignedIn = false;
	const { hear } = openDetector(() => isSignedIn);
	expect(await hear("MIC_START 1 us.zoom.xos")).toEqual([]);
	isSignedIn = true;
	detector.dismiss();
	expect(await hear("MIC_START 2 com.tinyspeck.slackmacgap", "MIC_STOP 1")).toEqual(["zoom ended"]);
});

test("the old listener's late end is not that of the new one", async () => {
	const { hear, start } = openDetector();
	await hear("MIC_START 1 us.zoom.xos");
	detector.stop();
	start();
	await hear("MIC_START 1 us.zoom.xos");
	// If the exit of the stopped process were taken for the new one's, the detector would forget
	// process 1 and this end would go unreported.
	expect(await hear("MIC_STOP 1")).toEqual(["zoom ended"]);
});
