/*
 * Checks that `MicPath` loses, doubles and reorders nothing. The first test runs a small script in
 * place of the echo helper, as a real child process in real time, and lets it work, die or hang.
 * The second has no helper and moves a faked clock by hand to compare the times of the pieces.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { MeetingAecManager } from "#helpers/meetings/meetingAecManager.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { MicPath } from "./micPath.ts";

/** Gives the microphone's sound back, its first sample marked, until it has had enough. */
const program = (atEnd: string) => `#!${process.execPath}
process.stderr.write('{"type":"start"}\\n');
let rest = Buffer.alloc(0), count = 0;
process.stdin.on("data", (data) => {
	rest = Buffer.concat([rest, data]);
	while (rest.length >= 5 && rest.length >= 5 + rest.readUInt32LE(1)) {
		const sound = Buffer.from(rest.subarray(5, 5 + rest.readUInt32LE(1)));
		const [stream] = rest;
		rest = rest.subarray(5 + sound.length);
		if (stream !== 2) continue;
		if (++count > 20) { ${atEnd} }
		sound.writeInt16LE(-sound.readInt16LE(0), 0);
		const head = Buffer.alloc(4);
		head.writeUInt32LE(sound.length);
		process.stdout.write(Buffer.concat([head, sound]));
	}
});`;

// The number is how many pieces come back from the program. In the last two rows it stops
// answering at the 21st, so 20 are cleaned and the other 40 must arrive raw.
test.each([
	["works", "", 60],
	["dies in the middle of a word", "process.exit(1)", 20],
	["hangs", "continue", 20],
])(
	"each piece of the microphone's sound arrives once, in its order, when the echo program %s",
	async (...row) => {
		const [, atEnd, cleaned] = row;
		const appPath = temporaryFolder();
		const bin = join(appPath, "resources", "bin");
		mkdirSync(bin, { recursive: true });
		const file = join(bin, `meeting-aec-helper-${process.platform}-${process.arch}`);
		// The script is started directly, so it needs the execute permission as well as its first
		// line naming Node.
		writeFileSync(file, program(atEnd), { mode: 0o700 });
		const heard: number[] = [];
		const path = new MicPath({
			canceller: new MeetingAecManager({ appPath, resourcesPath: null }, silentLog),
			detector: new MeetingEchoLeakDetector(),
			// The first sample identifies a piece: 7 came back raw, -7 went through the program.
			onSound: (pcm) => heard.push(Buffer.from(pcm).readInt16LE(0)),
			log: silentLog,
		});
		// Pieces heard before the helper has started would go past it, and the first row would
		// count fewer than 60.
		await vi.waitUntil(() => path["isCancelling"]);
		for (let piece = 1; piece <= 60; piece++) {
			path.hearSystem(new Uint8Array(1600));
			path.hear(new Uint8Array(new Int16Array(800).fill(piece).buffer));
			// Real time passes here so that the child process can answer between pieces.
			await new Promise((resolve) => setTimeout(resolve, 45));
		}
		await path.finish();
		// Without the sign, the list must be exactly 1 to 60, which rules out gaps, repeats and
		// swaps at once.
		expect(heard.map(Math.abs)).toEqual(Array.from({ length: 60 }, (_, index) => index + 1));
		expect(heard.filter((sample) => sample < 0)).toHaveLength(cleaned);
	},
);

test("a word isn't torn apart where the others begin to speak", () => {
	// Only `Date` is faked, since the times of the pieces come from `Date.now()`.
	vi.useFakeTimers({ toFake: ["Date"] });
	const canceller = { isAvailable: () => false } as MeetingAecManager;
	const heardAt: number[] = [];
	// A piece passed on without `at` didn't wait, so the present moment is its time.
	const onSound = (_pcm: Uint8Array, _isMuted: boolean, at = Date.now()) => void heardAt.push(at);
	const path = new MicPath({ canceller, detector: new MeetingEchoLeakDetector(), onSound, log: silentLog });
	for (let piece = 1; piece <= 40; piece++) {
		vi.advanceTimersByTime(50);
		if (piece > 20) path.hearSystem(new Uint8Array(2400));
		path.hear(new Uint8Array(2400));
	}
	vi.useRealTimers();
	const pauses = heardAt.slice(1).map((time, index) => time - heardAt[index]!);
	// Equal pauses collapse into one member; a single pause of 0 or 370 would add another and fail
	// the test.
	expect(new Set(pauses)).toEqual(new Set([50]));
});
