import type { ChildProcess, SpawnOptions } from "node:child_process";
import { accessSync, chmodSync, constants, existsSync } from "node:fs";
import { copyFile, mkdtemp, readdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, delimiter, isAbsolute, join, parse, resolve } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { getSafeTempDir } from "#helpers/app/processes/safeTempDir.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { isWavFormat, readSpeechPcm, SPEECH_SAMPLE_RATE, wavHeader } from "#utils/speech/wav.ts";

/** A conversion that has written nothing for so long never ends. */
const STALLED_MS = 60_000;
/** Unused for so long: the recording was discarded, or is so long that a start of FFmpeg makes no difference. */
const PREPARED_MS = 300_000;
const PREVIEW_LENGTH = 500;
const KEPT_ERRORS = 4000;
const NOT_FOUND = "FFmpeg not found - required for audio";

interface AudioForm {
	sampleRate?: number;
	channels?: number;
}
type Conversion = AudioForm & { signal?: AbortSignal };
interface Run {
	/** For messages: "FFmpeg exited with code 1". */
	title?: string;
	/** "FFmpeg pipe error: …": the program can't be started. */
	failure: string;
	input?: Uint8Array;
	signal?: AbortSignal;
}
export type FFmpegHost = Pick<ShellApp, "appPath" | "resourcesPath" | "packaged">;

/** Every use of FFmpeg: one search for the program, and the three things that it does for us. */
export class FFmpegUtils {
	private cachedPath: string | null = null;
	/** Runs already and waits for its input. */
	private prepared: { child: ChildProcess; limit: NodeJS.Timeout } | null = null;

	constructor(
		private readonly host: FFmpegHost,
		private readonly log: Pick<Log, "debug" | "warn"> = debugLogger,
		private readonly env: NodeJS.ProcessEnv = process.env,
		private readonly stalledMs = STALLED_MS,
	) {}

	/** Looked for until it is found. */
	getFFmpegPath(): string | null {
		this.cachedPath ??=
			this._shippedPlaces().find((path) => this._makeExecutable(path)) ??
			systemPlaces().find((path) => existsSync(path)) ??
			this._searchPath().find(isExecutable) ??
			null;
		if (!this.cachedPath) this.log.debug("FFmpeg not found", undefined, "ffmpeg");
		return this.cachedPath;
	}
	clearCache(): void {
		this.cachedPath = null;
	}

	/**
	 * To be called when somebody begins to speak: starting FFmpeg takes many times longer than converting what was said
	 * in a minute.
	 */
	prepare(): void {
		const command = this.getFFmpegPath();
		if (this.prepared || !command) return;
		const child = startProcess(command, SPEECH_FROM_PIPE, PIPES);
		const limit = setTimeout(() => killProcess(child, "SIGKILL"), PREPARED_MS).unref();
		const forget = () => {
			if (this.prepared?.child === child) this._takePrepared();
		};
		child.once("error", forget); // the conversion will meet the same error, and tell
		child.once("exit", forget);
		this.prepared = { child, limit };
	}
	private _takePrepared(): ChildProcess | null {
		const { prepared } = this;
		this.prepared = null;
		clearTimeout(prepared?.limit);
		return prepared?.child ?? null;
	}

	/** File to file. The output may be the input. */
	async convertToWav(inputPath: string, outputPath: string, form: AudioForm = {}): Promise<void> {
		const { sampleRate = SPEECH_SAMPLE_RATE, channels = 1 } = form;
		const { dir, name, ext } = parse(outputPath);
		const isSame = resolve(inputPath) === resolve(outputPath);
		const target = isSame ? join(dir, `${name}-converted${ext || ".wav"}`) : outputPath;
		const shape = ["-ar", String(sampleRate), "-ac", String(channels), "-c:a", "pcm_s16le"];
		await this._run(["-i", inputPath, ...shape, "-y", target], { failure: "FFmpeg process error" });
		const written = await stat(target).catch(() => null);
		if (!written) throw new Error("FFmpeg conversion produced no output file");
		if (written.size === 0) throw new Error("FFmpeg conversion produced empty output file");
		if (isSame) await moveFile(target, outputPath);
	}

	/** In memory: the user waits for it, and files would be looked at by a virus scanner first. */
	async convertBufferToWav(audio: Uint8Array, form: Conversion = {}): Promise<Uint8Array> {
		if (!this.getFFmpegPath()) throw new Error(`${NOT_FOUND} conversion`);
		if (audio.length === 0) throw new Error("No audio to convert");
		try {
			return await this.readAsWav("pipe:0", { ...form, input: audio });
		} catch (error) {
			if (form.signal?.aborted || !isMp4(audio)) throw error;
			// Phones write the index of an .m4a at its end, where FFmpeg can't reach back to on a pipe.
			return withTemporaryFile(audio, (file) => this.readAsWav(file, form));
		}
	}
	/** Of a file, however large, only the speech comes into memory. */
	async readAsWav(
		source: string,
		{ sampleRate = SPEECH_SAMPLE_RATE, channels = 1, ...run }: Conversion & Pick<Run, "input"> = {},
	): Promise<Uint8Array> {
		const args = pcmArguments(source, { sampleRate, channels });
		const pcm = await this._run(args, { failure: "FFmpeg pipe error", ...run });
		const bytes = pcm.reduce((sum, part) => sum + part.length, 0);
		if (bytes === 0) throw new Error("FFmpeg produced no audio");
		return Buffer.concat([wavHeader(bytes, sampleRate, channels), ...pcm]); // hours of it are copied but once
	}

	/** 16 kHz, one channel: what the engines take. Audio that has this form already stays as it is. */
	async toSpeechWav(audio: Uint8Array, signal?: AbortSignal): Promise<Uint8Array> {
		if (!this.getFFmpegPath()) throw new Error(`${NOT_FOUND} conversion`);
		return isWavFormat(audio) && readSpeechPcm(audio) ? audio : this.convertBufferToWav(audio, { signal });
	}

	/** Speech in a form that is quickly sent. Of a file, however large, only that comes into memory. */
	async toSpeechMp3(audio: Uint8Array | string, signal?: AbortSignal): Promise<Uint8Array> {
		const [source, input] = typeof audio === "string" ? [audio] : ["pipe:0", audio];
		const args = ["-i", source, ...SPEECH_MP3, "-f", "mp3", "pipe:1"];
		return Buffer.concat(await this._run(args, { failure: "FFmpeg pipe error", input, signal }));
	}

	/** The folder must be empty: all pieces in it are answered, in the order they play. */
	async splitAudioFile(
		inputPath: string,
		outputDir: string,
		{ segmentDuration = 600, signal }: { segmentDuration?: number; signal?: AbortSignal } = {},
	): Promise<string[]> {
		if (!this.getFFmpegPath()) throw new Error(`${NOT_FOUND} splitting`);
		const cut = ["-f", "segment", "-segment_time", String(segmentDuration)];
		const run = { title: "FFmpeg split", failure: "FFmpeg split error", signal };
		await this._run(["-i", inputPath, ...cut, ...SPEECH_MP3, "-y", join(outputDir, "chunk-%03d.mp3")], run);
		const pieces = (await readdir(outputDir)).filter((name) => /^chunk-.*\.mp3$/.test(name)).sort();
		if (pieces.length === 0) throw new Error("FFmpeg split produced no output files");
		return pieces.map((name) => join(outputDir, name));
	}

	/** Answers what the program wrote to its output. */
	private _run(args: string[], { title = "FFmpeg", failure, input, signal }: Run): Promise<Uint8Array[]> {
		const command = this.getFFmpegPath();
		if (!command) return Promise.reject(new Error(`${NOT_FOUND} conversion`));
		return new Promise((resolve, reject) => {
			const isPrepared = args.join() === SPEECH_FROM_PIPE.join();
			const child =
				(isPrepared && this._takePrepared()) ||
				startProcess(command, args, input ? PIPES : { ...PIPES, stdio: OUTPUT_ONLY });
			const output: Buffer[] = [];
			let errors = "";
			const watch = watchProgress(child, this.stalledMs, signal);
			child.stdout?.on("data", (chunk: Buffer) => output.push(chunk));
			child.stderr?.setEncoding("utf8").on("data", (text: string) => {
				errors = (errors + text).slice(-KEPT_ERRORS);
			});
			child.on("error", (error) => {
				watch.end();
				reject(new Error(`${failure}: ${error.message}`));
			});
			child.on("close", (code) => {
				watch.end();
				if (code === 0) return resolve(output);
				if (signal?.aborted) return reject(new Error("Transcription cancelled"));
				if (watch.hasStalled()) return reject(new Error("FFmpeg stopped responding"));
				// What somebody has called a file is nobody else's business, and people send their log to others.
				const files = args.filter((arg) => isAbsolute(arg)).map((path) => basename(path));
				const said = files.reduce((text, name) => text.replaceAll(name, "…"), errors);
				const preview = said.trim().slice(-PREVIEW_LENGTH);
				if (preview) this.log.debug(`${title} failed`, { code, errors: preview }, "ffmpeg");
				reject(new Error(`${title} exited with code ${code}${preview && `: ${preview}`}`));
			});
			child.stdin?.on("error", () => {}); // it refused the rest of the input; its exit code says why
			child.stdin?.end(input);
		});
	}

	private _shippedPlaces(): string[] {
		const suffix = process.platform === "win32" ? ".exe" : "";
		const name = `ffmpeg-${process.platform}-${process.arch}${suffix}`;
		const { resourcesPath, appPath, packaged } = this.host;
		return [
			...(resourcesPath ? [join(resourcesPath, "bin", name)] : []),
			join(appPath, "resources", "bin", name),
			// An installed application may be started in a folder where a stranger's file lies.
			...(packaged ? [] : [resolve("resources", "bin", name)]),
		];
	}
	/** Packing may have lost the executable bit. */
	private _makeExecutable(path: string): boolean {
		if (!existsSync(path)) return false;
		if (isExecutable(path)) return true;
		try {
			chmodSync(path, 0o755);
			return true;
		} catch (error) {
			this.log.warn("Failed to chmod bundled FFmpeg", { path, error: errorMessage(error) }, "ffmpeg");
			return false;
		}
	}
	private _searchPath(): string[] {
		const folders = (this.env.PATH ?? "").split(delimiter).map((entry) => entry.replace(/^"|"$/g, ""));
		const name = process.platform === "win32" ? "ffmpeg.exe" : "ffmpeg";
		return folders.filter(Boolean).map((folder) => join(folder, name));
	}
}

const SPEECH_MP3 = "-c:a libmp3lame -b:a 48k -ar 16000 -ac 1".split(" ");
const PIPES: SpawnOptions = { stdio: ["pipe", "pipe", "pipe"], windowsHide: true };
const OUTPUT_ONLY: SpawnOptions["stdio"] = ["ignore", "pipe", "pipe"];

/** Writes samples without a header: its sizes would have to be filled in later, which a pipe can't. */
const pcmArguments = (source: string, { sampleRate, channels }: Required<AudioForm>) => [
	..."-hide_banner -loglevel error -i".split(" "),
	source,
	..."-f s16le -acodec pcm_s16le -ar".split(" "),
	String(sampleRate),
	"-ac",
	String(channels),
	"pipe:1",
];
const SPEECH_FROM_PIPE = pcmArguments("pipe:0", { sampleRate: SPEECH_SAMPLE_RATE, channels: 1 });

const SYSTEM_PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
	darwin: ["/opt/homebrew/bin/ffmpeg", "/usr/local/bin/ffmpeg"],
	win32: ["C:\\ffmpeg\\bin\\ffmpeg.exe"],
};
const systemPlaces = () => SYSTEM_PLACES[process.platform] ?? ["/usr/bin/ffmpeg", "/usr/local/bin/ffmpeg"];

function isExecutable(path: string): boolean {
	try {
		accessSync(path, process.platform === "win32" ? constants.F_OK : constants.X_OK);
		return true;
	} catch {
		return false;
	}
}

/** Ends a program that is no longer wanted or makes no progress. */
function watchProgress(child: ChildProcess, stalledMs: number, signal?: AbortSignal) {
	let isStalled = false;
	const kill = () => killProcess(child, "SIGKILL");
	const timer = setTimeout(() => {
		isStalled = true;
		kill();
	}, stalledMs);
	const rearm = () => void timer.refresh();
	child.stdout?.on("data", rearm);
	child.stderr?.on("data", rearm);
	signal?.addEventListener("abort", kill);
	if (signal?.aborted) kill();
	return {
		hasStalled: () => isStalled,
		end: () => {
			clearTimeout(timer);
			signal?.removeEventListener("abort", kill);
		},
	};
}

/** .m4a, .mp4 and their relatives. */
const isMp4 = (audio: Uint8Array) => Buffer.from(audio.subarray(4, 8)).toString("latin1") === "ftyp";

async function withTemporaryFile<T>(content: Uint8Array, use: (path: string) => Promise<T>): Promise<T> {
	const folder = await mkdtemp(join(getSafeTempDir(), "corvalen-audio-"));
	try {
		const file = join(folder, "input");
		await writeFile(file, content, { mode: 0o600 });
		return await use(file);
	} finally {
		await rm(folder, { recursive: true, force: true });
	}
}

async function moveFile(from: string, to: string): Promise<void> {
	try {
		await rename(from, to);
	} catch {
		await copyFile(from, to); // another drive
		await rm(from, { force: true });
	}
}
