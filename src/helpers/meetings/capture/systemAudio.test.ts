/*
 * Checks how listeners share one helper, with shell scripts in place of the real program. A script
 * reports its state as JSON lines on stderr and writes its sound, here plain letters, to stdout.
 * `helperOf` runs it through a real `CaptureChild`, so starts, exits and signals are those of a
 * process, and `listenTo` puts the shared audio on top with pauses of 1 ms.
 */
import { chmodSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { CaptureChild } from "./captureChild.ts";
import { SharedSystemAudio, type SystemAudioHelper } from "./systemAudio.ts";

/** A helper program that does what a shell script says. */
function helperOf(script: string) {
	const path = join(temporaryFolder(), "helper");
	writeFileSync(path, `#!/bin/sh\n${script}\n`);
	chmodSync(path, 0o755);
	const texts = { timedOut: "Too late", failed: "Failed" };
	const child = new CaptureChild({
		name: "Helper",
		startTimeoutMs: 2000,
		texts,
		onLine() {},
		log: silentLog,
	});
	const start = vi.fn<SystemAudioHelper["start"]>(async (sinks, isWanted) => {
		// Keeps the rule of the interface: false, without starting a program, once nobody listens
		// any more.
		if (!isWanted()) return false;
		await child.start(path, [], sinks);
		return true;
	});
	return { start, stop: () => child.stop(), isActive: () => child.isActive() };
}
const START = `echo '{"type":"start"}' >&2`;
const RUN = `${START}; while :; do sleep 0.02; done`;

function listenTo(helper: ReturnType<typeof helperOf>) {
	// Three pauses allow four attempts at the first start: one before each pause and one after the
	// last.
	const audio = new SharedSystemAudio(helper, silentLog, [1, 1, 1]);
	const chunks: Buffer[] = [];
	const lost = vi.fn<(error: Error | null) => void>();
	return {
		audio,
		chunks,
		lost,
		listen: (token = "a") => audio.listen(token, (pcm) => chunks.push(pcm), lost),
	};
}

test("sound that is cut within a sample stays sound, and the last of it is heard at the stop", async () => {
	// Three bytes are one and a half samples, so `c` has to wait for the `d` that comes 50 ms
	// later. The trap writes `ef` only when the helper is told to stop.
	const { audio, chunks, listen } = listenTo(
		helperOf(
			`trap "printf ef; exit" TERM; ${START}; printf abc; sleep 0.05; printf d; while :; do sleep 0.02; done`,
		),
	);
	await listen();
	await vi.waitFor(() => expect(String(Buffer.concat(chunks))).toBe("abcd"));
	// The listener is removed only after the helper has stopped, which is why `ef` still reaches
	// it.
	await audio.leave("a");
	expect(String(Buffer.concat(chunks))).toBe("abcdef");
	expect(chunks.filter(({ length }) => length % 2 !== 0)).toEqual([]);
});

test("who leaves during the start isn't recorded, and the next one gets a helper of its own", async () => {
	const helper = helperOf(`sleep 0.1; ${RUN}`);
	const { audio, listen } = listenTo(helper);
	const first = listen();
	// Leaving must meet a start that is under way, so this waits for the process but not for its
	// start line.
	await vi.waitFor(() => expect(helper.isActive()).toBe(true));
	const left = audio.leave("a");
	// Not awaited before: the second listener comes while the first helper is still being stopped.
	const second = listen("b");
	expect(await first).toEqual({ armed: false });
	await left;
	expect(await second).toEqual({ armed: true });
	expect(helper.isActive()).toBe(true);
	await audio.end();
	expect(helper.isActive()).toBe(false);
});

// `exec` puts sleep in the shell's place, so that stopping the helper ends the sleep itself.
test.each([
	["an error line", `echo '{"type":"error","message":"No rights"}' >&2; exec sleep 5`, "No rights"],
	["an early end", "exit 3", "Helper exited before start (code 3, signal null)."],
	["silence", "exec sleep 5", "Too late"],
])("a helper that begins with %s fails the start", async (_case, script, message) => {
	const helper = helperOf(script);
	await expect(listenTo(helper).listen()).rejects.toThrow(message);
	await vi.waitFor(() => expect(helper.isActive()).toBe(false));
});

test("a sound server that was busy for a moment doesn't leave out the others", async () => {
	const flag = join(temporaryFolder(), "ready");
	// The first run leaves the flag and fails; the second finds it and starts.
	const helper = helperOf(`[ -e ${flag} ] || { touch ${flag}; exit 1; }; ${RUN}`);
	const { audio, listen } = listenTo(helper);
	expect(await listen()).toEqual({ armed: true });
	await audio.end();
});

test("sound that stays away is told once, also late in a call, and so is that it comes again", async () => {
	const away = join(temporaryFolder(), "away");
	// The file `away` decides: while it exists a new helper fails at once, and a running one ends
	// when it appears.
	const helper = helperOf(
		`[ -e ${away} ] && exit 1; ${START}; printf ab; until [ -e ${away} ]; do sleep 0.02; done`,
	);
	const { audio, chunks, lost, listen } = listenTo(helper);
	await listen();
	const begun = performance.now.bind(performance);
	// Puts the clock 100 s ahead, past the minute after which a run counts as steady and the
	// restarts are counted anew.
	vi.spyOn(performance, "now").mockImplementation(() => begun() + 100_000);
	onTestFinished(() => void vi.restoreAllMocks());
	writeFileSync(away, "");
	// The first start and three restarts pass untold. More than six starts mean that failures went
	// on after the loss was told, yet it was told once.
	await vi.waitFor(() => expect(helper.start.mock.calls.length).toBeGreaterThan(6), 3000);
	expect(lost.mock.calls).toEqual([[new Error("Helper exited before start (code 1, signal null).")]]);
	rmSync(away);
	await vi.waitFor(() => expect(lost).toHaveBeenLastCalledWith(null), 3000);
	// One `ab` from the first helper and one from the helper that came back.
	expect(String(Buffer.concat(chunks))).toBe("abab");
	await audio.end();
	expect(lost).toHaveBeenCalledTimes(2);
});
