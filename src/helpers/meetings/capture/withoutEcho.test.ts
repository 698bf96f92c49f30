/*
 * Runs the echo removal on real files, with a small Node script as the echo program, so that
 * processes, pipes and frames take part. Each test has its own folder with two tracks and changes
 * only the program, the level of the system's side or the patience.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { bytesOf, samplesOf } from "#utils/speech/pcmSamples.ts";
import { createWithoutEcho } from "./withoutEcho.ts";

/** Leaves a fifth of whatever it hears. */
const PROGRAM = `#!${process.execPath}
let rest = Buffer.alloc(0);
process.stdin.on("data", (data) => {
	rest = Buffer.concat([rest, data]);
	while (rest.length >= 5 && rest.length >= 5 + rest.readUInt32LE(1)) {
		const sound = Buffer.from(rest.subarray(5, 5 + rest.readUInt32LE(1)));
		if (rest[0] === 2) {
			for (let at = 0; at < sound.length; at += 2) sound.writeInt16LE(Math.round(sound.readInt16LE(at) / 5), at);
			const head = Buffer.alloc(4);
			head.writeUInt32LE(sound.length);
			process.stdout.write(Buffer.concat([head, sound]));
		}
		rest = rest.subarray(5 + rest.readUInt32LE(1));
	}
});`;

function record(program: string, systemLevel: number, patienceMs?: number) {
	const folder = temporaryFolder();
	const file = (name: string, content: string | Uint8Array) => {
		writeFileSync(join(folder, name), content, { mode: 0o700 });
		return join(folder, name);
	};
	/** Ten seconds, and a pause between two voices. */
	const voices = (first: number, second: number) =>
		bytesOf(
			Int16Array.from({ length: 240_000 }, (_, at) => (at < 96_000 ? first : at < 120_000 ? 0 : second)),
		);
	// The system's side has sound only in the first four seconds. After the pause the microphone
	// is alone, which stands for the user's voice.
	const tracks = [
		{ source: "mic" as const, path: file("mic.pcm", voices(3000, 3000)), bytes: 480_000 },
		{ source: "system" as const, path: file("system.pcm", voices(systemLevel, 0)), bytes: 480_000 },
	];
	const path = program && file("program", program);
	return {
		tracks,
		clean: () =>
			createWithoutEcho({ findProgram: () => path || null, patienceMs, log: silentLog })({ folder }, tracks),
	};
}

test("what loudspeakers played goes from the microphone's side, and the user's voice stays as recorded", async () => {
	const { tracks, clean } = record(PROGRAM, 3000);
	const [mic, system] = (await clean())!;
	const samples = samplesOf(readFileSync(mic!.path));
	// The script by itself would turn 3000 into 600 everywhere. The first two samples are 0
	// because what was only echo is silenced, and the last is 3000 because the recording is copied
	// back there.
	expect([samples.length, samples[1000], samples[95_000], samples[200_000]]).toEqual([240_000, 0, 0, 3000]);
	expect(system).toBe(tracks[1]);
});

// Only the hanging program needs a short patience. Its `exec` puts `sleep` in the shell's place,
// so the kill reaches it.
test.each([
	["there is no program", ""],
	["the program fails", `#!${process.execPath}\nprocess.exit(1)`],
	["the program hangs", "#!/bin/sh\nexec sleep 600", 500],
	["the program can't run", "#!/nowhere"],
])("nobody can tell of an echo when %s", async (_case, program, patienceMs?) => {
	expect(await record(program, 3000, patienceMs).clean()).toBeNull();
});

test("the recording stays as it is when nothing was played", async () => {
	const { tracks, clean } = record(PROGRAM, 0);
	// With a silent system side the tracks are answered before the program starts, in a new list,
	// hence `toEqual`.
	expect(await clean()).toEqual(tracks);
});
