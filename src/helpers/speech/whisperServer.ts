import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { cpus } from "node:os";
import { basename, delimiter, dirname, join } from "node:path";
import { resolveBinaryPath } from "#helpers/app/processes/binaries.ts";
import { engineEnvironment } from "#helpers/app/processes/engineEnvironment.ts";
import { EngineEnded, type EngineProcess, QUIT_LIMIT_MS } from "#helpers/app/processes/engineProcess.ts";
import { IdleError, requestLocal } from "#helpers/app/processes/localRequest.ts";
import { getSafeTempDir } from "#helpers/app/processes/safeTempDir.ts";
import type { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import { SingleStart } from "#helpers/app/processes/singleStart.ts";
import { startEngine } from "#helpers/app/processes/startEngine.ts";
import type { WhisperServerStatus } from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { isSilentWav } from "#utils/speech/wav.ts";
import {
	buildWhisperServerArgs,
	getVadSignature,
	resolveWhisperThreads,
	type VadArguments,
} from "#utils/speech/whisperServerArgs.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";

const PORTS = [8178, 8199] as const;
/** A large model on a slow disk; a program that ends sooner is not waited for. */
const START_LIMIT_MS = 300_000;
const HEALTH_CHECK_INTERVAL_MS = 5000;
const HEALTH_CHECK_TIMEOUT_MS = 2000;
const REQUEST_IDLE_LIMIT_MS = 300_000;
const LOCALHOST = "127.0.0.1";
const NOT_RUNNING = "whisper-server is not running";
const CANCELLED = "Transcription cancelled";
const scope = "whisper";

export interface WhisperStartOptions extends VadArguments {
	useCuda?: boolean;
	/** As many as suit this machine when absent. */
	threads?: number;
	language?: string;
}
export interface WhisperInferenceOptions {
	language?: string;
	initialPrompt?: string;
	signal?: AbortSignal;
	/** Asks for the times, which also places line breaks differently. */
	wantSegments?: boolean;
}
export interface WhisperServerNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	ffmpeg: Pick<FFmpegUtils, "getFFmpegPath" | "toSpeechWav">;
	pidFile: Pick<SidecarPidFile, "write" | "clear" | "readAll">;
	log: Log;
}

/** What a server was started with; another wish means another server. */
interface Configuration {
	modelPath: string;
	vadSignature: string;
	threads: number;
	useCuda: boolean;
}
interface Server {
	/** null: it runs on another machine, with settings of its own. */
	run: { process: EngineProcess; configuration: Configuration } | null;
	hostname: string;
	port: number;
	/** What its addresses begin with. */
	path: string;
	isReady: boolean;
}

/** whisper.cpp's server as a child process. It decodes one request at a time. */
export class WhisperServerManager extends EventEmitter<{ "cuda-fallback": [] }> {
	/** Whether the last start asked for the CUDA build, which a failure of it takes back. */
	useCuda = false;
	private server: Server | null = null;
	private readonly starts = new SingleStart(NOT_RUNNING);
	private healthCheckInterval: NodeJS.Timeout | undefined;
	private exclusiveTail: Promise<unknown> = Promise.resolve();

	constructor(private readonly needs: WhisperServerNeeds) {
		super();
	}

	isAvailable(): boolean {
		return this.getServerBinaryPath() !== null;
	}

	getServerBinaryPath({ preferCuda = false } = {}): string | null {
		const { app } = this.needs;
		const suffix = process.platform === "win32" ? ".exe" : "";
		const name = `whisper-server-${process.platform}-${process.arch}`;
		const cudaBuild = join(app.dataPath, "bin", `${name}-cuda${suffix}`);
		if (preferCuda && existsSync(cudaBuild)) return cudaBuild;
		return resolveBinaryPath(`${name}${suffix}`, app) ?? resolveBinaryPath(`whisper-server${suffix}`, app);
	}

	/**
	 * One step after another: a start and its request belong together, or the next caller's restart takes the server
	 * away from under them. A step must not wait for another one.
	 */
	runExclusive<T>(step: () => Promise<T>): Promise<T> {
		const result = this.exclusiveTail.then(step);
		this.exclusiveTail = result.catch(() => {}); // its caller hears of it
		return result;
	}

	/** Leaves a running server alone when it was started with the same wishes. */
	start(modelPath: string, options: WhisperStartOptions = {}): Promise<void> {
		return this.starts.run(async (cancelled) => {
			const wanted: Configuration = {
				modelPath,
				vadSignature: getVadSignature(options),
				threads: options.threads ?? resolveWhisperThreads(cpus().length),
				useCuda: options.useCuda === true,
			};
			if (await this._canServe(wanted)) return;
			await this._stopServer();
			cancelled.throwIfAborted();
			await this._launch(wanted, options, cancelled);
		});
	}

	private async _canServe(wanted: Configuration): Promise<boolean> {
		const run = this._isReady() ? this.server?.run : null;
		if (!run || run.process.isOutdated || !isSame(run.configuration, wanted)) return false;
		if (await run.process.hasPortAlone()) return true;
		this.needs.log.warn("Another program listens on whisper-server's port", undefined, scope);
		return false;
	}

	private async _launch(
		wanted: Configuration,
		options: WhisperStartOptions,
		cancelled: AbortSignal,
	): Promise<void> {
		const { log } = this.needs;
		const { modelPath, threads, useCuda } = wanted;
		const command = this.getServerBinaryPath({ preferCuda: useCuda });
		if (!command) throw new Error("whisper-server binary not found");
		if (!existsSync(modelPath)) throw new Error(`Model file not found: ${modelPath}`);
		this.useCuda = useCuda;
		// Builds of others know no key. Nobody finds this path in a browser, whose pages could have them load another model.
		const path = `/${randomUUID()}`;
		const program = {
			title: "whisper-server",
			name: "whisper",
			command,
			args: (port: number) => buildWhisperServerArgs({ ...options, modelPath, port, path, threads }),
			env: this._environment(command, useCuda),
			keyName: "WHISPER_API_KEY",
			ports: PORTS,
			startLimitMs: START_LIMIT_MS,
			isAnswering: (port: number) => isAnswering({ hostname: LOCALHOST, port }),
		};
		let child: EngineProcess;
		try {
			child = await startEngine(program, this.needs, cancelled);
		} catch (error) {
			if (!useCuda || !(error instanceof EngineEnded && error.isEarly)) throw error;
			const { exitCode, message } = error;
			log.warn("CUDA whisper-server failed, falling back to CPU", { exitCode, error: message }, scope);
			this.emit("cuda-fallback");
			return this._launch({ ...wanted, useCuda: false }, options, cancelled);
		}
		const { port } = child;
		const run = { process: child, configuration: wanted };
		const server: Server = { run, hostname: LOCALHOST, port, path, isReady: true };
		this.server = server;
		this._startHealthCheck(server);
		log.info("whisper-server started successfully", { port, model: basename(modelPath), useCuda }, scope);
	}

	private _environment(command: string, useCuda: boolean): NodeJS.ProcessEnv {
		const ffmpegPath = this.needs.ffmpeg.getFFmpegPath();
		if (!ffmpegPath) {
			const consequence = "whisper-server will only accept 16kHz mono WAV";
			this.needs.log.warn(`FFmpeg not found - ${consequence}`, undefined, scope);
		}
		const folders = [...(ffmpegPath ? [dirname(ffmpegPath)] : []), dirname(command), process.env.PATH ?? ""];
		return {
			...engineEnvironment(command, useCuda ? process.env.TRANSCRIPTION_GPU_INDEX : undefined),
			PATH: folders.join(delimiter),
			...(process.platform === "win32" && { TEMP: getSafeTempDir(), TMP: getSafeTempDir() }),
		};
	}

	private _startHealthCheck(server: Server): void {
		clearInterval(this.healthCheckInterval);
		const check = async () => {
			const isHealthy = await isAnswering(server);
			if (this.server !== server || isHealthy === server.isReady) return;
			server.isReady = isHealthy; // an unready one is replaced by the next start
			if (!isHealthy) this.needs.log.warn("whisper-server health check failed", undefined, scope);
		};
		this.healthCheckInterval = setInterval(() => {
			if (server.run?.process.hasEnded) clearInterval(this.healthCheckInterval);
			else void check();
		}, HEALTH_CHECK_INTERVAL_MS).unref();
	}

	private _isReady(): boolean {
		return this.server?.isReady === true && this.server.run?.process.hasEnded !== true;
	}
	private _readyServer(): Server {
		if (!this.server || !this._isReady()) throw new Error(NOT_RUNNING);
		return this.server;
	}

	/** The server's reply as it came. Takes audio in any form that FFmpeg reads. */
	async transcribe(audio: Uint8Array, options: WhisperInferenceOptions = {}): Promise<unknown> {
		const { signal } = options;
		this._readyServer();
		if (signal?.aborted) throw new Error(CANCELLED);
		const wav = await this.needs.ffmpeg.toSpeechWav(audio, signal);
		if (signal?.aborted) throw new Error(CANCELLED);
		const server = this._readyServer(); // it may have ended meanwhile
		const vadSignature = server.run?.configuration.vadSignature ?? "vad:off";
		if (vadSignature !== "vad:off" && isSilentWav(wav)) {
			// Older servers would crash: their voice detection hands the decoder an empty clip.
			this.needs.log.debug("Silent clip answered without whisper-server", undefined, scope);
			return { text: "", segments: [] };
		}
		if (options.initialPrompt) this.needs.log.info("Using custom dictionary prompt", undefined, scope);
		return this._infer(server, inferenceForm(wav, options), signal);
	}

	private async _infer(
		{ run, hostname, port, path }: Server,
		body: { type: string; bytes: Uint8Array },
		signal?: AbortSignal,
	): Promise<unknown> {
		const target = { hostname, port, path: `${path}/inference`, key: run?.process.key };
		const { status, text } = await requestLocal({
			...target,
			idleLimitMs: REQUEST_IDLE_LIMIT_MS,
			body,
			signal,
		}).catch((error: unknown) => {
			if (signal?.aborted) throw new Error(CANCELLED);
			if (error instanceof IdleError) throw new Error("whisper-server request timed out");
			throw new Error(`whisper-server request failed: ${errorMessage(error)}`);
		});
		const failed = () => new Error(`whisper-server returned status ${status}: ${text}`);
		if (status !== 200) throw failed();
		const reply = parseReply(text);
		// It reports unreadable audio as a success.
		if (reply instanceof Object && "error" in reply && !("text" in reply)) throw failed();
		return reply;
	}

	/** Also calls off a start. Waits for no request. */
	async stop(): Promise<void> {
		await Promise.all([this.starts.cancel(), this._stopServer()]);
	}
	/** The application quits: no later start leaves a server behind. */
	async dispose(): Promise<void> {
		await Promise.all([this.starts.close(), this._stopServer(QUIT_LIMIT_MS)]);
	}
	get isDisposed(): boolean {
		return this.starts.isClosed;
	}
	private async _stopServer(limitMs?: number): Promise<void> {
		clearInterval(this.healthCheckInterval);
		const { server } = this;
		if (!server) return;
		server.isReady = false;
		await server.run?.process.stop(limitMs);
		if (this.server === server) this.server = null;
	}

	getStatus(): WhisperServerStatus {
		const { server } = this;
		const modelPath = server?.run?.configuration.modelPath ?? null;
		return {
			available: this.isAvailable(),
			running: this._isReady(),
			port: server?.port ?? null,
			hostname: server?.hostname ?? LOCALHOST,
			isRemote: server !== null && server.run === null,
			modelPath,
			modelName: modelPath && basename(modelPath, ".bin").replace("ggml-", ""),
		};
	}

	/** A whisper-server on another machine, until the next start. */
	async connectRemote(address: string): Promise<void> {
		const { hostname, port, protocol } = new URL(address);
		const remote = { hostname, port: Number(port) || (protocol === "https:" ? 443 : 80) };
		const server: Server = { ...remote, path: "", run: null, isReady: true };
		if (!(await isAnswering(server))) {
			throw new Error(`Remote whisper-server unreachable at ${hostname}:${server.port}`);
		}
		await this.stop();
		this.server = server;
		this._startHealthCheck(server);
	}
}

const isSame = (one: Configuration | undefined, other: Configuration) =>
	JSON.stringify(one) === JSON.stringify(other);

const isAnswering = ({ hostname, port }: Pick<Server, "hostname" | "port">): Promise<boolean> =>
	requestLocal({ hostname, port, path: "/", idleLimitMs: HEALTH_CHECK_TIMEOUT_MS }).then(
		() => true,
		() => false,
	);

function parseReply(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch (error) {
		throw new Error(`Failed to parse whisper-server response: ${errorMessage(error)}`);
	}
}

function inferenceForm(wav: Uint8Array, options: WhisperInferenceOptions) {
	const { language, initialPrompt, wantSegments } = options;
	const boundary = `----WhisperBoundary${Date.now()}`;
	const part = (name: string, value: string) =>
		`--${boundary}\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`;
	const file = `Content-Disposition: form-data; name="file"; filename="audio.wav"\r\nContent-Type: audio/wav`;
	const fields = [
		part("language", language || "auto"),
		initialPrompt ? part("prompt", initialPrompt) : "",
		part("response_format", wantSegments ? "verbose_json" : "json"),
		// Else the long answer takes half as long again, to say how likely each language is.
		wantSegments ? part("no_language_probabilities", "true") : "",
	];
	const bytes = Buffer.concat([
		Buffer.from(`--${boundary}\r\n${file}\r\n\r\n`),
		wav,
		Buffer.from(`\r\n${fields.join("")}--${boundary}--\r\n`),
	]);
	return { type: `multipart/form-data; boundary=${boundary}`, bytes };
}
