import { availableParallelism } from "node:os";
import { join } from "node:path";
import { resolveBinaryPath } from "#helpers/app/processes/binaries.ts";
import {
	type EngineNeeds,
	type EngineProcess,
	type EngineProgram,
	QUIT_LIMIT_MS,
} from "#helpers/app/processes/engineProcess.ts";
import { isForThisComputer } from "#helpers/app/processes/portOwner.ts";
import { SingleStart } from "#helpers/app/processes/singleStart.ts";
import { startEngine } from "#helpers/app/processes/startEngine.ts";
import type { ParakeetServerStatus, ParakeetTranscriptionResult } from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { peakWindowPcm16Rms } from "#utils/dictation/localSpeechGate.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { splitLongSpeech } from "#utils/speech/splitLongSpeech.ts";
import { readSpeechPcm, SPEECH_SAMPLE_RATE, wavToFloat32Samples } from "#utils/speech/wav.ts";
import { askParakeet, NoReply } from "./askParakeet.ts";
import { hearPieces } from "./hearPieces.ts";
import { SharedTurns } from "./sharedTurns.ts";

const PORTS = [6006, 6029] as const;
const START_LIMIT_MS = 300_000; // as long as the program lives
/** As much as it takes at once. */
const LONGEST_SECONDS = 15;
const PIECE_SECONDS = 10;
/** Given less than a frame, the engine ends. */
const SHORTEST_SAMPLES = SPEECH_SAMPLE_RATE / 10;
const SILENCE_RMS = 0.001;
const SILENCE_WINDOW_SECONDS = 0.04;
/** Lies beside the engine, which runs in its own folder: a whole path could have blanks, which part such names. */
const LOCAL_ONLY = `this-computer-only-${process.arch}`;
const scope = "parakeet";

export interface ParakeetModelFolder {
	name: string;
	folder: string;
}
export interface ParakeetServerNeeds extends EngineNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath">;
}
interface Server {
	process: EngineProcess;
	model: string;
}

export const parakeetProgram = (): string =>
	`sherpa-onnx-ws-${process.platform}-${process.arch}${process.platform === "win32" ? ".exe" : ""}`;

/** sherpa-onnx's server as a child process. It decodes several requests at once, all with the same model. */
export class ParakeetServerManager {
	private server: Server | null = null;
	private readonly starts = new SingleStart("parakeet-ws server is not running");
	private readonly turns = new SharedTurns();

	constructor(private readonly needs: ParakeetServerNeeds) {}

	getBinaryPath(): string | null {
		return resolveBinaryPath(parakeetProgram(), this.needs.app);
	}
	getStatus(): ParakeetServerStatus {
		const { process, model = null } = this.server ?? {};
		const running = process?.hasEnded === false;
		return {
			available: this.getBinaryPath() !== null,
			running,
			port: process?.port ?? null,
			modelName: model,
		};
	}

	/** Waits for what is being recognised with another model. */
	start(model: ParakeetModelFolder): Promise<void> {
		return this.turns.run(model.name, () => this._ensure(model).then(() => {}));
	}

	/** Hears a recording of any length. Others get their turn between two pieces. */
	async transcribe(
		model: ParakeetModelFolder,
		wav: Uint8Array,
		{ signal, onProgress }: { signal?: AbortSignal; onProgress?: (done: number, total: number) => void } = {},
	): Promise<ParakeetTranscriptionResult> {
		const { log } = this.needs;
		return hearPieces(splitLongSpeech(wav, LONGEST_SECONDS, PIECE_SECONDS), {
			hear: async (piece) => {
				const pcm = readSpeechPcm(piece);
				const loudness = peakWindowPcm16Rms(pcm, SPEECH_SAMPLE_RATE, SILENCE_WINDOW_SECONDS);
				const isSilent = loudness < SILENCE_RMS;
				const text = isSilent ? "" : await this.turns.run(model.name, () => this._ask(model, piece, signal));
				if (!text) log.debug("No words in a piece of speech", { loudness }, scope);
				return { success: text !== "", text };
			},
			isOver: () => signal?.aborted === true || this.starts.isClosed,
			onProgress,
			log,
			scope,
		});
	}

	private async _ask(model: ParakeetModelFolder, wav: Uint8Array, signal?: AbortSignal): Promise<string> {
		const spoken = wavToFloat32Samples(wav);
		const samples = new Float32Array(Math.max(SHORTEST_SAMPLES, spoken.length));
		samples.set(spoken);
		for (let attempt = 0; ; attempt++) {
			if (signal?.aborted) throw new Error("Transcription cancelled");
			const { port } = await this._ensure(model);
			try {
				return await askParakeet(port, samples, signal);
			} catch (error) {
				if (!(error instanceof NoReply) || attempt > 0 || this.starts.isClosed) throw error;
				this.needs.log.warn("parakeet-ws gave no answer; asking once more", errorMessage(error), scope);
			}
		}
	}

	/** Only in the model's turn. Leaves a running server with this model alone. */
	private async _ensure(model: ParakeetModelFolder): Promise<EngineProcess> {
		await this.starts.run(async (cancelled) => {
			if (this.server?.model === model.name && (await this.server.process.hasPortAlone())) return;
			await this._stopServer();
			cancelled.throwIfAborted();
			const process = await startEngine(this._program(model), this.needs, cancelled);
			this.server = { process, model: model.name };
			this.needs.log.info("parakeet-ws started", { port: process.port, model: model.name }, scope);
			await askParakeet(process.port, new Float32Array(SPEECH_SAMPLE_RATE), cancelled).catch(
				(error: unknown) => {
					this.needs.log.warn("parakeet-ws warm-up failed", errorMessage(error), scope);
				},
			);
			cancelled.throwIfAborted();
		});
		if (!this.server) throw new Error("parakeet-ws server is not running"); // it was stopped just now
		return this.server.process;
	}

	private _program({ folder }: ParakeetModelFolder): EngineProgram {
		const command = this.getBinaryPath();
		if (!command) throw new Error("sherpa-onnx WS server binary not found");
		const threads = Math.max(1, Math.min(4, Math.floor(availableParallelism() * 0.75)));
		return {
			title: "parakeet-ws",
			name: "parakeet",
			command,
			args: (port) => [
				`--tokens=${join(folder, "tokens.txt")}`,
				...["encoder", "decoder", "joiner"].map((part) => `--${part}=${join(folder, `${part}.int8.onnx`)}`),
				`--port=${port}`,
				`--num-threads=${threads}`,
			],
			env: { ...process.env, LD_PRELOAD: `./${LOCAL_ONLY} ${process.env.LD_PRELOAD ?? ""}` },
			ports: PORTS,
			startLimitMs: START_LIMIT_MS,
			// It takes its port when it has loaded the model. The system passes over a library that it can't load.
			isAnswering: async (port) => {
				if (await isForThisComputer(port)) return true;
				throw new Error("parakeet-ws can be reached from the network"); // told in words for people
			},
		};
	}

	/** Also calls off a start. Waits for no request. */
	async stop(): Promise<void> {
		await this.starts.cancel();
		await this._stopServer();
	}
	/** The application quits: no later start leaves a server behind. */
	async dispose(): Promise<void> {
		await this.starts.close();
		await this._stopServer(QUIT_LIMIT_MS);
	}
	private async _stopServer(limitMs?: number): Promise<void> {
		const { server } = this;
		await server?.process.stop(limitMs);
		if (this.server === server) this.server = null;
	}
}
