/*
 * Runs the conversions against a real FFmpeg, which must be on the PATH because the recordings are
 * made with it too. Every test gets a temporary folder and a new instance, so neither a found path
 * nor a waiting process passes from one test to the next. Where a test has to count starts, hang
 * or check which program is chosen, it puts a shell script where a shipped FFmpeg would lie.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pcm16ToWav, wavDurationSeconds } from "#utils/speech/wav.ts";
import { FFmpegUtils } from "./ffmpegUtils.ts";

const log = { debug: () => {}, warn: () => {} };
let folder: string;
let ffmpeg: FFmpegUtils;
beforeEach(() => {
	folder = mkdtempSync(join(tmpdir(), "ffmpeg-"));
	// The folder holds no program at first, so the search goes on to the system's FFmpeg. A test
	// that ships one must do so before the first conversion, since a path once found is kept.
	ffmpeg = new FFmpegUtils({ appPath: folder, resourcesPath: null, packaged: true }, log);
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const path = (name: string) => join(folder, name);
const makeAudio = (name: string, seconds: number, ...options: string[]) => {
	execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", `sine=d=${seconds}`, ...options, path(name)]);
	return path(name);
};
/** A program in FFmpeg's place. */
const ship = (script: string, mode: number) => {
	const bin = join(folder, "resources", "bin");
	mkdirSync(bin, { recursive: true });
	const program = join(bin, `ffmpeg-${process.platform}-${process.arch}`);
	writeFileSync(program, `#!/bin/sh\n${script}\n`);
	// Sets exactly this mode, whereas one given while writing would be narrowed by the umask.
	chmodSync(program, mode);
	return program;
};

test("any recording becomes 16 kHz mono; one that is stays as it is", async () => {
	const wav = await ffmpeg.toSpeechWav(readFileSync(makeAudio("a.ogg", 2, "-ac", "2")));
	expect(wavDurationSeconds(wav)).toBeCloseTo(2, 1);
	// Byte 40 of the header holds the size of the samples: about 64,000 for 2 s at 16,000 samples
	// of 2 bytes. It has to be the real size, which FFmpeg couldn't fill in on a pipe.
	expect(Buffer.from(wav).readUInt32LE(40)).toBe(wav.length - 44);
	expect(await ffmpeg.toSpeechWav(wav)).toBe(wav);
});

test("a program that waits for its recording takes one, and the next gets a new one", async () => {
	const starts = path("starts");
	// Each start adds one newline, so the length of the file is the number of starts. With exec,
	// FFmpeg takes the place of the shell and reads the same input.
	ship(`echo >> ${starts}; exec ffmpeg "$@"`, 0o755);
	const recording = readFileSync(makeAudio("a.ogg", 1));
	ffmpeg.prepare();
	ffmpeg.prepare();
	await vi.waitFor(() => expect(readFileSync(starts, "utf8")).toBe("\n"));
	for (const count of [1, 2]) {
		expect(wavDurationSeconds(await ffmpeg.toSpeechWav(recording))).toBeCloseTo(1, 1);
		// The first round uses the waiting program, so the count stays 1. The second finds none
		// waiting and starts its own, which makes 2.
		expect(readFileSync(starts, "utf8")).toHaveLength(count);
	}
});

test("an .m4a as phones write it, which FFmpeg can't read from a pipe", async () => {
	const recording = readFileSync(makeAudio("a.m4a", 30, "-c:a", "aac"));
	// The attempt through the pipe fails, the "ftyp" mark is recognised, and a second attempt
	// reads a temporary file. The length may be off by less than half a second.
	expect(wavDurationSeconds(await ffmpeg.convertBufferToWav(recording))).toBeCloseTo(30, 0);
});

test("a file is converted in place", async () => {
	const file = makeAudio("a.wav", 1, "-ar", "48000");
	await ffmpeg.convertToWav(file, file);
	expect(readFileSync(file).readUInt32LE(24)).toBe(16_000);
	// The result is first written to a-converted.wav and then moved over the input, so no second
	// file may remain.
	expect(readdirSync(folder)).toEqual(["a.wav"]);
});

test("half an hour in pieces of four minutes", async () => {
	// One second is 32,000 bytes. 1800 s cut every 240 s gives 7.5, so seven full pieces and an
	// eighth of 120 s.
	writeFileSync(path("long.wav"), pcm16ToWav(Buffer.alloc(1800 * 32_000)));
	mkdirSync(path("pieces"));
	const pieces = await ffmpeg.splitAudioFile(path("long.wav"), path("pieces"), { segmentDuration: 240 });
	expect(pieces.map((piece) => basename(piece))).toEqual(
		[0, 1, 2, 3, 4, 5, 6, 7].map((at) => `chunk-00${at}.mp3`),
	);
});

test("what FFmpeg can't read", async () => {
	// At 900,000 bytes this is more than a pipe usually holds, so FFmpeg may quit before it has
	// taken everything. The exit code must be reported then, not the broken pipe.
	const garbage = Buffer.from("no audio ".repeat(100_000));
	await expect(ffmpeg.convertBufferToWav(garbage)).rejects.toThrow(
		/^FFmpeg exited with code \d+: .{1,500}$/s,
	);
	await expect(ffmpeg.convertBufferToWav(Buffer.alloc(0))).rejects.toThrow("No audio to convert");
	writeFileSync(path("x"), garbage);
	// FFmpeg names the missing file in its error; the name must be replaced before the message
	// leaves the class.
	await expect(ffmpeg.convertToWav(path("My divorce"), path("y.wav"))).rejects.toThrow(
		/^FFmpeg exited with code \d+: (?!.*divorce)/s,
	);
	await expect(ffmpeg.splitAudioFile(path("x"), folder)).rejects.toThrow(
		/^FFmpeg split exited with code \d+: /,
	);
});

test("a shipped program comes first, also when packing took its executable bit", () => {
	const system = ffmpeg.getFFmpegPath();
	expect(system).toMatch(/ffmpeg$/);
	const program = ship("", 0o644);
	// The path found earlier is kept until the cache is cleared, even though a better one exists
	// now.
	expect(ffmpeg.getFFmpegPath()).toBe(system);
	ffmpeg.clearCache();
	expect(ffmpeg.getFFmpegPath()).toBe(program);
});

test("an installed application runs no program of the folder it was started in", () => {
	const program = ship("", 0o755);
	vi.spyOn(process, "cwd").mockReturnValue(folder);
	// Neither place holds a program, which leaves the working folder as the only one where the
	// script could be found.
	const places = { appPath: "/nowhere", resourcesPath: null };
	expect(new FFmpegUtils({ ...places, packaged: true }, log).getFFmpegPath()).not.toBe(program);
	expect(new FFmpegUtils({ ...places, packaged: false }, log).getFFmpegPath()).toBe(program);
	vi.restoreAllMocks();
});

test("a conversion that hangs or is no longer wanted ends", async () => {
	ship("exec sleep 60", 0o755);
	const hasty = new FFmpegUtils(
		{ appPath: folder, resourcesPath: null, packaged: true },
		log,
		process.env,
		50,
	);
	await expect(hasty.convertBufferToWav(Buffer.from("x"))).rejects.toThrow("FFmpeg stopped responding");
	// This signal is aborted before the conversion begins and sends no event any more, so its
	// state has to be checked as well. The usual limit of a minute applies here, so it isn't the
	// stall that ends the program.
	const signal = AbortSignal.abort();
	await expect(ffmpeg.convertBufferToWav(Buffer.from("x"), { signal })).rejects.toThrow("cancelled");
});
