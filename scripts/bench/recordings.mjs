import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as pause } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { build } from "vite";
import { isQuick } from "./tools.mjs";

export const name = "recordings";

const HOURS = isQuick ? 0.1 : 2;
const RECORDED_SECONDS = isQuick ? 1 : 20;
const nothing = () => {};
const echoProgram = join(
	process.cwd(),
	`resources/bin/meeting-aec-helper-${process.platform}-${process.arch}`,
);
const log = { debug: nothing, info: nothing, warn: nothing, error: console.error };

/** Recording both sides of a conversation, and transcribing a long one with an engine that answers at once. */
export async function run(print) {
	const outDir = join(process.cwd(), "node_modules/.cache/recordings-bench");
	const capture = "src/helpers/meetings/capture";
	const files = ["batchRecordingManager", "recordingRows", "transcribeRecording", "withoutEcho"];
	const input = [
		"src/helpers/store/databaseManager.ts",
		"src/helpers/store/audioStorageManager.ts",
		...files.map((file) => `${capture}/${file}.ts`),
	];
	await build({
		configFile: false,
		logLevel: "silent",
		build: { ssr: true, rollupOptions: { input }, outDir, emptyOutDir: true, target: "node20" },
	});
	const load = (file) => import(pathToFileURL(join(outDir, `${file}.js`)).href);
	const [{ DatabaseManager }, { AudioStorageManager }] = [
		await load("databaseManager"),
		await load("audioStorageManager"),
	];
	const { BatchRecordingManager } = await load("batchRecordingManager");
	const { RecordingRows } = await load("recordingRows");
	const { RecordingTranscription } = await load("transcribeRecording");
	const { createWithoutEcho } = await load("withoutEcho");

	const dataPath = mkdtempSync(join(tmpdir(), "recordings-bench-"));
	const store = new DatabaseManager({ file: join(dataPath, "store.db"), log, calendarTokens: {} });
	let elapsed = null;
	const now = () => elapsed ?? performance.now();
	const recordings = new BatchRecordingManager({ dataPath, log, now });
	const hub = {
		databaseManager: store,
		audioStorageManager: new AudioStorageManager(dataPath, log),
		recordingChanges: { added: nothing, changed: nothing },
		noteChanges: { changed: nothing },
		labelOneOnOne: nothing,
		recognise: async () => ({
			success: true,
			text: "Hello there.",
			segments: [{ text: "Hello there.", start: 1 }],
		}),
		speechSettings: { getSttNormalizeOptions: () => ({}) },
		log,
	};
	const queue = {
		_beginCaptureTranscriptionJob: () => null,
		_endCaptureTranscriptionJob: nothing,
		reportProgress: nothing,
	};
	const transcription = new RecordingTranscription({
		...hub,
		queue,
		files: recordings.files,
		rows: new RecordingRows(hub),
		withoutEcho: createWithoutEcho({ findProgram: () => echoProgram, log }),
	});
	const noise = (bytes) =>
		Buffer.from(Int16Array.from({ length: bytes / 2 }, () => Math.random() * 6000 - 3000).buffer);
	const options = { provider: "local" };
	try {
		const frame = noise(1600);
		const { token } = recordings.openSession({
			kind: "meeting",
			noteId: null,
			transcriptionOptions: options,
		});
		const before = process.cpuUsage();
		const startedAt = performance.now();
		for (let frames = 0; frames < RECORDED_SECONDS * 30; frames++) {
			for (const source of ["mic", "system"]) recordings.writeChunk(token, source, frame);
			await pause(Math.max(0, startedAt + (frames * 1000) / 30 - performance.now()));
		}
		const { user, system } = process.cpuUsage(before);
		await recordings.discardSession(token);
		print(`recording both sides: ${((user + system) / RECORDED_SECONDS / 1e4).toFixed(2)} % of one core`);

		elapsed = 0;
		const { note } = store.saveNote("Two hours", "");
		const long = recordings.openSession({
			kind: "meeting",
			noteId: note.id,
			transcriptionOptions: options,
		});
		const second = noise(48_000);
		for (let at = 0; at < HOURS * 3600; at++) {
			elapsed += 1000;
			for (const source of ["mic", "system"]) recordings.writeChunk(long.token, source, second);
		}
		await recordings.closeSession(long.token);
		await pause(100);
		const memory = process.memoryUsage.rss();
		let most = memory;
		const watch = setInterval(() => (most = Math.max(most, process.memoryUsage.rss())), 10);
		const delay = monitorEventLoopDelay({ resolution: 1 });
		delay.enable();
		const begunAt = performance.now();
		const { segments } = await transcription.transcribe(recordings.takeSession(long.token), options);
		delay.disable();
		clearInterval(watch);
		print(
			`${HOURS} hours of both sides, ${segments.length} lines: ${((performance.now() - begunAt) / 1000).toFixed(0)} s`,
		);
		print(`memory: ${((most - memory) / 1e6).toFixed(0)} MB more (target: less than 150 MB)`);
		print(`main process held at once: ${(delay.max / 1e6).toFixed(0)} ms (target: at most 50 ms)`);
	} finally {
		store.db.close();
		rmSync(dataPath, { recursive: true, force: true });
	}
}
