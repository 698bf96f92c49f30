import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { type FileHandle, open } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { makeExecutable } from "#helpers/app/processes/helperPrograms.ts";
import { AEC_ARGUMENTS, createAecReader, toAecFrame } from "#helpers/meetings/aecFrames.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import { isSilentPcm16Buffer } from "#utils/dictation/localSpeechGate.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { findEchoDelay } from "#utils/meetings/echoDelay.ts";
import { type EchoLevels, FRAME_SECONDS, judgeEcho, KEEP } from "#utils/meetings/echoedFrames.ts";
import { levelOf } from "#utils/meetings/micGate.ts";
import { BYTES_PER_SECOND } from "#utils/meetings/missingSilence.ts";
import { cleanedPath, type StoredSession } from "./sessionFiles.ts";
import type { RecordedTrack } from "./transcribeSession.ts";

/** The program has to hear the room before it can tell its echo. */
const LEARNING_BYTES = 9 * BYTES_PER_SECOND;
/** It knows an echo only by what it has heard before. */
const AHEAD_BYTES = 0.04 * BYTES_PER_SECOND;
/** In turn, since it pairs what comes at the same time. */
const PIECE_BYTES = BYTES_PER_SECOND / 20;
const FRAME_BYTES = FRAME_SECONDS * BYTES_PER_SECOND;
const MINUTE_FRAMES = 60 / FRAME_SECONDS;
const STEADY_FRAMES = 0.06 / FRAME_SECONDS;

interface EchoNeeds {
	/** The program that takes echoes out; null where there is none. */
	findProgram(): string | null;
	/** How long it may say nothing: if it hangs, the words must reach their note all the same. */
	patienceMs?: number;
	log?: Pick<Log, "warn">;
}

export type WithoutEcho = ReturnType<typeof createWithoutEcho>;

/**
 * With loudspeakers the microphone hears the others, too. Their words shall stand in the note once, as theirs. Answers null
 * where nobody can tell whether there is an echo.
 */
export const createWithoutEcho =
	({ findProgram, patienceMs = 30_000, log = debugLogger }: EchoNeeds) =>
	async (
		session: Pick<StoredSession, "folder">,
		tracks: readonly RecordedTrack[],
	): Promise<RecordedTrack[] | null> => {
		const [mic, system] = (["mic", "system"] as const).map((name) =>
			tracks.find(({ source }) => source === name),
		);
		if (!mic || !system) return [...tracks];
		const program = findProgram();
		if (!program) return null;
		const files: FileHandle[] = [];
		try {
			for (const path of [mic.path, system.path]) files.push(await open(path));
			const [heard, played] = files as [FileHandle, FileHandle];
			const playedFrom = await findSound(played, system.bytes);
			if (playedFrom === null) return [...tracks];
			const path = cleanedPath(session);
			const cleaned = await open(path, "w+", 0o600);
			files.push(cleaned);
			const { bytes } = mic;
			const recorded = { mic: await measure(heard, bytes), system: await measure(played, bytes) };
			const delays = await findDelays(recorded.mic, recorded.system);
			const sides = { heard, played, playedFrom, cleaned, delays, bytes };
			await cancelEcho(program, sides, patienceMs);
			const levels = { ...recorded, cleaned: await measure(cleaned, bytes) };
			if (!(await keepVoices(sides, levels))) return [...tracks];
			return tracks.map((track) => (track === mic ? { ...mic, path } : track));
		} catch (error) {
			log.warn("Echoes stay in a recording", { error: errorMessage(error) }, "batch-recording");
			return null;
		} finally {
			await Promise.all(files.map((file) => file.close()));
		}
	};

interface Sides {
	heard: FileHandle;
	played: FileHandle;
	/** Before that there was no sound to learn from. */
	playedFrom: number;
	cleaned: FileHandle;
	/** How many frames the echo comes after its sound, minute by minute. */
	delays: readonly number[];
	bytes: number;
}

/**
 * Both sides begin with their devices, which answer when they like, and in hours their clocks drift apart. Small changes
 * aren't followed: the program would have to learn the room anew.
 */
async function findDelays(mic: Float32Array, system: Float32Array): Promise<number[]> {
	const found: (number | null)[] = [];
	for (let start = 0; start < mic.length; start += MINUTE_FRAMES) {
		const [from, to] = [start, start + MINUTE_FRAMES];
		found.push(findEchoDelay(mic.subarray(from, to), system.subarray(from, to)));
		await nextTurn();
	}
	let delay = found.find((first) => first !== null) ?? 0;
	return found.map((next) => {
		if (next !== null && Math.abs(next - delay) > STEADY_FRAMES) delay = next;
		return delay;
	});
}
const delayAt = (delays: readonly number[], frame: number) => delays[Math.floor(frame / MINUTE_FRAMES)] ?? 0;

async function cancelEcho(program: string, sides: Sides, patienceMs: number): Promise<void> {
	makeExecutable(program);
	const child = startProcess(program, AEC_ARGUMENTS, { stdio: ["pipe", "pipe", "ignore"] });
	const failed = once(child, "error").then(([error]) => Promise.reject(error));
	child.stdin?.on("error", () => {}); // its end says more
	const hung = setTimeout(() => child.kill("SIGKILL"), patienceMs);
	try {
		const { playedFrom, bytes } = sides;
		const learned = Math.min(LEARNING_BYTES, Math.max(0, bytes - playedFrom));
		const feeding = async () => {
			await feed(child, sides, playedFrom, playedFrom + learned);
			await feed(child, sides, 0, bytes);
			child.stdin?.end();
		};
		const [, written] = await Promise.race([
			Promise.all([feeding(), keep(child, sides.cleaned, learned, () => hung.refresh())]),
			failed,
		]);
		if (written < bytes - FRAME_BYTES) throw new Error("The echo program has lost sound");
	} finally {
		clearTimeout(hung);
		child.kill();
	}
}

async function feed(
	child: ChildProcess,
	{ heard, played, delays }: Sides,
	from: number,
	until: number,
): Promise<void> {
	for (let at = from; at < until; at += BYTES_PER_SECOND) {
		const length = Math.min(BYTES_PER_SECOND, until - at);
		const playedAt = at + AHEAD_BYTES - delayAt(delays, at / FRAME_BYTES) * FRAME_BYTES;
		const [mic, system] = [await read(heard, at, length), await read(played, playedAt, length)];
		const frames: Uint8Array[] = [];
		for (let start = 0; start < length; start += PIECE_BYTES) {
			frames.push(toAecFrame("mic", mic.subarray(start, start + PIECE_BYTES)));
			frames.push(toAecFrame("system", system.subarray(start, start + PIECE_BYTES)));
		}
		if (!child.stdin?.writable) throw new Error("The echo program has ended");
		await new Promise((taken) => child.stdin?.write(Buffer.concat(frames), taken));
	}
}

/** Answers how much there is, without what came while it was learning. */
async function keep(
	child: ChildProcess,
	cleaned: FileHandle,
	learned: number,
	onSound: () => void,
): Promise<number> {
	const takeSounds = createAecReader();
	let at = -learned;
	for await (const data of child.stdout as AsyncIterable<Buffer>) {
		onSound();
		const part = Buffer.concat(takeSounds(data));
		const known = Math.min(part.length, Math.max(0, -at));
		if (known < part.length) await cleaned.write(part, known, part.length - known, at + known);
		at += part.length;
	}
	return at;
}

async function measure(file: FileHandle, bytes: number): Promise<Float32Array> {
	const levels = new Float32Array(Math.ceil(bytes / FRAME_BYTES));
	for (let at = 0; at < bytes; at += BYTES_PER_SECOND) {
		const second = await read(file, at, Math.min(BYTES_PER_SECOND, bytes - at));
		for (let start = 0; start < second.length; start += FRAME_BYTES)
			levels[(at + start) / FRAME_BYTES] = levelOf(second.subarray(start, start + FRAME_BYTES)).rms;
		await nextTurn();
	}
	return levels;
}

/** Where the program had nothing to take out, the sound stays as recorded. Answers whether there was an echo. */
async function keepVoices(
	{ heard, cleaned, delays, bytes }: Sides,
	{ system, ...levels }: EchoLevels,
): Promise<boolean> {
	const verdicts = new Uint8Array(levels.mic.length);
	for (let from = 0; from < verdicts.length; from += MINUTE_FRAMES) {
		const mic = levels.mic.subarray(from, from + MINUTE_FRAMES);
		const playedFrom = from - delayAt(delays, from);
		const judged = judgeEcho({
			mic,
			cleaned: levels.cleaned.subarray(from, from + MINUTE_FRAMES),
			system: mic.map((_, frame) => system[playedFrom + frame] ?? 0),
		});
		verdicts.set(judged, from);
		await nextTurn();
	}
	if (!verdicts.includes(KEEP.nothing)) return false;
	for (let start = 0; start < verdicts.length; ) {
		const verdict = verdicts[start];
		let end = start;
		while (verdicts[end] === verdict && end - start < 1 / FRAME_SECONDS) end++;
		const at = start * FRAME_BYTES;
		const length = Math.min(bytes, end * FRAME_BYTES) - at;
		start = end;
		if (verdict === KEEP.cleaned) continue;
		const sound = verdict === KEEP.nothing ? Buffer.alloc(length) : await read(heard, at, length);
		await cleaned.write(sound, 0, length, at);
	}
	return true;
}

/** The second in which it begins. */
async function findSound(file: FileHandle, bytes: number): Promise<number | null> {
	for (let at = 0; at < bytes; at += BYTES_PER_SECOND)
		if (!isSilentPcm16Buffer(await read(file, at, BYTES_PER_SECOND))) return at;
	return null;
}
/** Silence before the beginning and behind the end. */
async function read(file: FileHandle, at: number, length: number): Promise<Uint8Array> {
	const part = Buffer.alloc(length);
	const before = Math.min(length, Math.max(0, -at));
	await file.read(part, before, length - before, at + before);
	return part;
}
