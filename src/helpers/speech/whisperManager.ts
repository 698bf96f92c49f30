/*
 * Recognises speech by keeping one whisper-server process supplied with the right model and
 * settings, and looks after the model files that the server reads. A local recording is converted
 * to speech WAV, split if it is long, and heard piece by piece. Starting the server and asking it
 * form one step in the server manager's exclusive queue, so no queued caller can swap the server
 * in between. Model names go through the catalogue before they become paths, and whether a model
 * is installed is judged from the disk each time. Downloads run through a shared registry, and the
 * remaining methods report on the server, FFmpeg and the models.
 */
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { resolveBinaryPath } from "#helpers/app/processes/binaries.ts";
import type { SidecarPidFile } from "#helpers/app/processes/sidecars.ts";
import type { DownloadRegistry, DownloadWork } from "#helpers/catalogue/downloadRegistry.ts";
import { cleanupStaleDownloads } from "#helpers/catalogue/downloads/housekeeping.ts";
import { builtInCatalogue, type WhisperModelInfo } from "#models/builtInCatalogue.ts";
import type {
	AudioDiagnosticsResult,
	CancelDownloadResult,
	FFmpegAvailabilityResult,
	LocalTranscriptionOptions,
	ServerStartResult,
	SpeechModelsDeleteResult,
	WhisperCheckResult,
	WhisperModelDeleteResult,
	WhisperModelResult,
	WhisperModelsListResult,
	WhisperServerStatus,
	WhisperTranscriptionResult,
} from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { isWhisperServerGoneError } from "#utils/speech/localSpeechFailures.ts";
import { parseWhisperResult } from "#utils/speech/parseWhisperResult.ts";
import { splitLongSpeech } from "#utils/speech/splitLongSpeech.ts";
import type { WhisperVadOptions } from "#utils/speech/whisperVad.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";
import { hearPieces } from "./hearPieces.ts";
import {
	deleteModelFile,
	deleteModelFiles,
	describeModelFile,
	getModelsDirForService,
	toAudioBytes,
} from "./modelFiles.ts";
import { onceOnline } from "./onceOnline.ts";
import { fetchSpeechAsset, SpeechDownloads, type TellProgress } from "./speechDownload.ts";
import { type WhisperInferenceOptions, WhisperServerManager } from "./whisperServer.ts";

/**
 * Found and not found are both remembered this long, in milliseconds of the injected clock.
 */
const FFMPEG_ANSWER_TTL_MS = 30_000;
/** A large model is slower than speech, and a server that says nothing for five minutes counts as stuck. */
const LONG_SECONDS = 180;
const PIECE_SECONDS = 120;
const SPACE_FACTOR = 1.2;
/**
 * The keys below are whole download addresses built from this prefix. They are looked up by a
 * catalogue entry's `downloadUrl`, so both must agree to the letter; any other address yields
 * undefined as its checksum.
 */
const MODELS = "https://huggingface.co/ggerganov/whisper.cpp/resolve/main";
/** As the list in the engine's sources has them. */
const SHA1: Record<string, string> = {
	[`${MODELS}/ggml-tiny.bin`]: "bd577a113a864445d4c299885e0cb97d4ba92b5f",
	[`${MODELS}/ggml-base.bin`]: "465707469ff3a37a2b9b8d8f89f2f99de7299dac",
	[`${MODELS}/ggml-small.bin`]: "55356645c2b361a969dfd0ef2c5a50d530afd8d5",
	[`${MODELS}/ggml-medium.bin`]: "fd9727b6e1217c2f614f9b698455c4ffd82463b4",
	[`${MODELS}/ggml-large-v3.bin`]: "ad82bf6a9043ceed055076d0fd39f5f186ff8062",
	[`${MODELS}/ggml-large-v3-turbo.bin`]: "4af2b29d7ec73d781377bfd1758ca957a807e941",
};
/**
 * Looked up as the programs are, through `resolveBinaryPath`, and not by way of the catalogue, so
 * it never appears among the models a user can choose.
 */
const VAD_MODEL = join("whisper-vad", "ggml-silero-v5.1.2.bin");
const BINARY_NOT_FOUND = "whisper-server binary not found";
const scope = "whisper";

/**
 * The whole object is also spread into the server manager, which is why it asks for things, such
 * as `pidFile`, that the class below does not touch itself.
 */
export interface WhisperManagerNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath" | "packaged">;
	ffmpeg: Pick<FFmpegUtils, "getFFmpegPath" | "toSpeechWav" | "clearCache">;
	pidFile: Pick<SidecarPidFile, "write" | "clear" | "readAll">;
	downloadRegistry: DownloadRegistry;
	/** Hidden ones included: a retired model that is installed goes on working. */
	getWhisperModels?: () => Record<string, WhisperModelInfo>;
	modelsDir?: string;
	log?: Log;
	now?: () => number;
}
export interface WhisperStartupOptions extends Partial<WhisperVadOptions> {
	localTranscriptionProvider?: string;
	whisperModel?: string;
	useCuda?: boolean;
}
/**
 * `signal` and `wantSegments` travel unchanged to the server manager's `transcribe`, while the VAD
 * fields shape the start of the server instead.
 */
export interface WhisperTranscriptionOptions
	extends LocalTranscriptionOptions,
		Partial<WhisperVadOptions>,
		Pick<WhisperInferenceOptions, "signal" | "wantSegments"> {
	/** A long recording is recognised piece by piece. */
	onProgress?: (done: number, total: number) => void;
}

/** Speech recognition by whisper.cpp on this machine: its models, its server and what it answers. */
export class WhisperManager {
	readonly serverManager: WhisperServerManager;
	/** The model that the server was last started with. */
	currentServerModel: string | null = null;
	private readonly log: Log;
	private readonly now: () => number;
	private readonly modelsDir: string;
	/**
	 * A function and not a record, so each call sees the catalogue as it is at that moment.
	 */
	private readonly getWhisperModels: () => Record<string, WhisperModelInfo>;
	private readonly downloads: SpeechDownloads;
	private ffmpegAnswer: { result: FFmpegAvailabilityResult; expiresAt: number } | null = null;

	constructor(private readonly needs: WhisperManagerNeeds) {
		this.log = needs.log ?? debugLogger;
		this.now = needs.now ?? Date.now;
		this.modelsDir = needs.modelsDir ?? getModelsDirForService("whisper");
		this.getWhisperModels = needs.getWhisperModels ?? (() => builtInCatalogue.whisperModels);
		this.downloads = new SpeechDownloads("whisper", needs.downloadRegistry);
		// `log` comes after the spread, or an absent logger in `needs` would leave the server
		// manager with undefined.
		this.serverManager = new WhisperServerManager({ ...needs, log: this.log });
	}

	// ---- recognition

	async transcribeLocalWhisper(
		audio: unknown,
		options: WhisperTranscriptionOptions = {},
	): Promise<WhisperTranscriptionResult> {
		// Asked first, so a missing program is reported as such and not as a missing model.
		if (!this.serverManager.isAvailable()) {
			throw new Error(`${BINARY_NOT_FOUND}. Please ensure the app is installed correctly.`);
		}
		// An empty string counts as no choice too, hence `||` and not `??`.
		const wanted = options.model || "base";
		const model = this._findUsable(wanted);
		if (!model) {
			// Reached only when no catalogue model is on disk. An unknown name throws here with
			// the list of valid ones, so the message below is kept for names that can be
			// downloaded.
			this.validateModelName(wanted);
			throw new Error(`Whisper model "${wanted}" not downloaded. Please download it from Settings.`);
		}
		return this.transcribeViaServer(audio, model, options);
	}

	/**
	 * Needs a catalogue name whose file exists; `transcribeLocalWhisper` sees to both. The
	 * recording is converted once as a whole, and the pieces are cut from the resulting WAV.
	 */
	async transcribeViaServer(
		audio: unknown,
		model: string,
		options: WhisperTranscriptionOptions = {},
	): Promise<WhisperTranscriptionResult> {
		const { signal, onProgress } = options;
		// Before its turn: a slow conversion keeps nobody else waiting.
		const wav = await this.needs.ffmpeg.toSpeechWav(toAudioBytes(audio), signal);
		const pieces = splitLongSpeech(wav, LONG_SECONDS, PIECE_SECONDS);
		return hearPieces(pieces, {
			// Each piece takes its own turn in the queue, so another caller may be served between
			// two pieces, even with another model. That is why each piece names its model and
			// settings again; if the server still matches, the start costs no restart.
			hear: async (piece) =>
				parseWhisperResult(
					await this.serverManager.runExclusive(() => this._transcribePiece(piece, model, options)),
				),
			// Says that no further piece is worth hearing: the caller has given up, or the
			// application is quitting.
			isOver: () => signal?.aborted === true || this.serverManager.isDisposed,
			onProgress,
			log: this.log,
			scope,
		});
	}

	/** One exclusive step: a server with these settings, the request, and one more try if the server went away. */
	private async _transcribePiece(
		wav: Uint8Array,
		model: string,
		options: WhisperTranscriptionOptions,
	): Promise<unknown> {
		const { signal } = options;
		const vad = this._vadArguments(options);
		// At most two rounds. If attempt 0 finds the server gone, it is stopped and attempt 1
		// starts a new one; if that goes too, it is stopped and the error reaches the caller.
		for (let attempt = 0; ; attempt++) {
			// The piece may have waited long for its turn, and a cancelled one must not start a
			// server or replace somebody else's.
			if (signal?.aborted) throw new Error("Transcription cancelled");
			try {
				// Read anew in each round, because a failed start of the CUDA build sets it to
				// false and the retry should not go back to that build.
				const useCuda = this.serverManager.useCuda; // whichever build works here
				await this.serverManager.start(this.getModelPath(model), { ...vad, useCuda });
				this.currentServerModel = model;
				// The `await` matters: without it a rejected request would leave the method
				// without passing the catch below, and nothing would be retried.
				return await this.serverManager.transcribe(wav, options);
			} catch (error) {
				const isOver = signal?.aborted || this.serverManager.isDisposed;
				// Only a vanished server earns a second try. An error the server itself answered
				// with would most likely come again, and after a cancel or a quit nobody wants the
				// result.
				if (isOver || !isWhisperServerGoneError(error)) throw error;
				await this.serverManager.stop(); // the lost connection is noticed before the end of the process
				if (attempt > 0) throw error;
				this.log.warn("whisper-server was gone; restarting and retrying once", undefined, scope);
			}
		}
	}

	/**
	 * `start` derives a signature from these values and compares it with that of the running
	 * server, so a start and a later request must both get them from here to share one server.
	 */
	private _vadArguments({ vadEnabled, vadConfig }: Partial<WhisperVadOptions>) {
		const vadModelPath = vadEnabled === true ? this.getVadModelPath() : null;
		if (vadEnabled && !vadModelPath) {
			const message = "VAD requested but ggml-silero model not found; running without VAD";
			this.log.warn(message, undefined, scope);
		}
		return { vadEnabled: vadEnabled === true, vadModelPath, vadConfig };
	}

	/** A whisper-server on another machine. */
	async transcribeViaLan(
		audio: unknown,
		serverUrl: string,
		{ language, initialPrompt }: LocalTranscriptionOptions = {},
	): Promise<WhisperTranscriptionResult> {
		const bytes = toAudioBytes(audio);
		// Connecting and asking are one step, or a queued local start could replace the connection
		// before the request is sent. The next local start finds a server without a process of its
		// own and launches one.
		const reply = await this.serverManager.runExclusive(async () => {
			await this.serverManager.connectRemote(serverUrl);
			return this.serverManager.transcribe(bytes, { language, initialPrompt });
		});
		return parseWhisperResult(reply);
	}

	// ---- server

	/** Starts the server before it is asked for, with the settings of the first dictation; a failure is only logged. */
	async initializeAtStartup(options: WhisperStartupOptions = {}): Promise<void> {
		const startedAt = this.now();
		const { localTranscriptionProvider, whisperModel } = options;
		this.serverManager.useCuda = options.useCuda === true; // for later starts, if there is none now
		void cleanupStaleDownloads(this.modelsDir); // nothing here waits for it
		const skip = (reason: string) => this.log.debug("Skipping server pre-warm", { reason }, scope);
		try {
			// The model's path is asked for last, since `getModelPath` throws for a name outside
			// the catalogue; such a name ends in the catch below as a warning.
			if (localTranscriptionProvider !== "whisper") skip("provider not whisper");
			else if (!whisperModel) skip("no model selected");
			else if (!this.serverManager.isAvailable()) skip("server binary not available");
			else if (!existsSync(this.getModelPath(whisperModel))) skip("model not downloaded");
			else {
				const result = await this.startServer(whisperModel, options);
				if (result.success) this.log.info("whisper-server pre-warmed successfully", result, scope);
				else this.log.warn("Server pre-warm failed (will start on first use)", result, scope);
			}
		} catch (error) {
			this.log.warn("Whisper initialization error", { error: errorMessage(error) }, scope);
		}
		const { running } = this.getServerStatus();
		this.log.info("Whisper initialization complete", { ms: this.now() - startedAt, running }, scope);
		this.logDependencyStatus();
	}

	/**
	 * Expected failures come back as a `reason`, but an unknown model name still throws, as its
	 * path is worked out before the try.
	 */
	async startServer(model: string, options: Partial<WhisperVadOptions> = {}): Promise<ServerStartResult> {
		const modelPath = this.getModelPath(model);
		if (!this.serverManager.isAvailable()) return { success: false, reason: BINARY_NOT_FOUND };
		if (!existsSync(modelPath)) return { success: false, reason: `Model "${model}" not downloaded` };
		try {
			const vad = this._vadArguments(options);
			await this.serverManager.runExclusive(() => {
				// Read inside the step, so a `changeBuild` queued earlier has already had its say.
				const { useCuda } = this.serverManager; // whichever build works here
				return this.serverManager.start(modelPath, { ...vad, useCuda });
			});
			this.currentServerModel = model;
			return { success: true, port: this.getServerStatus().port ?? 0 };
		} catch (error) {
			this.log.error("Failed to start whisper-server", { error: errorMessage(error) }, scope);
			return { success: false, reason: errorMessage(error) };
		}
	}
	/** Another graphics card is to do the work. Whoever is being heard still gets an answer. */
	restartServer(options: Partial<WhisperVadOptions> & { useCuda: boolean }): Promise<void> {
		return this.serverManager.runExclusive(async () => {
			// Looked at inside the step, because the server may have been stopped or replaced
			// while this call waited its turn.
			const { running, isRemote } = this.getServerStatus();
			if (!running || isRemote || !this.currentServerModel) return; // it starts when it is needed
			const { useCuda } = options;
			// Needed even if `useCuda` stays the same: `start` would leave a matching server
			// alone, and the index of the graphics card is only read when a process is launched.
			await this.serverManager.stop();
			const modelPath = this.getModelPath(this.currentServerModel);
			await this.serverManager.start(modelPath, { ...this._vadArguments(options), useCuda });
		});
	}
	/** Files of the server change while nobody needs it; the next start then takes this build. */
	changeBuild(useCuda: boolean, change: () => Promise<void>): Promise<void> {
		return this.serverManager.runExclusive(async () => {
			await this.serverManager.stop();
			await change();
			// Set last, so if `change` fails the old choice stands. The server stays stopped then,
			// until something starts it.
			this.serverManager.useCuda = useCuda;
		});
	}
	async stopServer(): Promise<void> {
		// Does not queue, so it does not wait for a request in progress.
		await this.serverManager.stop();
		this.currentServerModel = null;
	}
	/** When the application quits: nothing starts the server again. */
	async dispose(): Promise<void> {
		await this.serverManager.dispose();
	}
	getServerStatus(): WhisperServerStatus {
		return this.serverManager.getStatus();
	}
	async checkWhisperInstallation(): Promise<WhisperCheckResult> {
		// Judged by whether the program file is found; nothing is run.
		const path = this.serverManager.getServerBinaryPath();
		return path ? { installed: true, working: true, path } : { installed: false, working: false };
	}

	// ---- models

	getModelsDir(): string {
		return this.modelsDir;
	}
	/** Only names of the catalogue ever become part of a path. */
	validateModelName(model: string): true {
		// Own keys only, so an inherited property name such as "constructor" is refused as well.
		const valid = Object.keys(this.getWhisperModels());
		if (valid.includes(model)) return true;
		throw new Error(`Invalid model name: ${model}. Valid models: ${valid.join(", ")}`);
	}
	getModelPath(model: string): string {
		this.validateModelName(model);
		return join(this.modelsDir, this.getWhisperModels()[model]?.fileName ?? "");
	}
	/** While the wanted one is on its way, gone or known to another computer only, the largest of the others hears the user. */
	private _findUsable(wanted: string): string | undefined {
		const there = Object.keys(this.getWhisperModels()).filter((model) =>
			existsSync(this.getModelPath(model)),
		);
		// "Largest" rests on the catalogue listing its models from small to large. With tiny, base
		// and small in that order, and tiny and small on disk, asking for "base" gives "small".
		// With nothing on disk the result is undefined.
		return there.includes(wanted) ? wanted : there.at(-1);
	}
	getVadModelPath(): string | null {
		return resolveBinaryPath(VAD_MODEL, this.needs.app);
	}
	async checkModelStatus(model: string): Promise<WhisperModelResult> {
		return describeModelFile(model, this.getModelPath(model));
	}
	async listWhisperModels(): Promise<WhisperModelsListResult> {
		const names = Object.keys(this.getWhisperModels());
		// Covers the whole catalogue, downloaded or not; a file in the folder that the catalogue
		// does not know is left out.
		const models = names.map((name) => describeModelFile(name, this.getModelPath(name)));
		return { models, cache_dir: this.modelsDir, success: true };
	}
	/** What an earlier download has left is used again. Given `onOffline`, it waits for a network. */
	downloadWhisperModel(
		model: string,
		tell?: TellProgress,
		{ onOffline }: { onOffline?: () => void } = {},
	): Promise<WhisperModelResult> {
		const fetchModel: DownloadWork<WhisperModelResult> = async (report, signal) => {
			const path = this.getModelPath(model);
			const info = this.getWhisperModels()[model];
			// The look at the disk belongs in here and not before the wait for a network, since
			// the file may turn up during that wait.
			const fetchAll = async () => {
				if (!info || existsSync(path)) return; // without a network somebody may have put it there
				const sha1 = SHA1[info.downloadUrl];
				const target = { path, spaceFactor: SPACE_FACTOR, purpose: " to download model", sha1 };
				await fetchSpeechAsset(info, target, report, signal);
			};
			await (onOffline ? onceOnline(fetchAll, onOffline, signal) : fetchAll());
			// Read from the disk, so the answer has the same form whether the file was fetched now
			// or was there already.
			return describeModelFile(model, path);
		};
		return this.downloads.run(model, fetchModel, tell);
	}
	async cancelDownload(): Promise<CancelDownloadResult> {
		return this.downloads.cancel();
	}
	async deleteWhisperModel(model: string): Promise<WhisperModelDeleteResult> {
		return deleteModelFile(model, this.getModelPath(model));
	}
	async deleteAllWhisperModels(): Promise<SpeechModelsDeleteResult> {
		// Comes first, or a download still under way could put its file back after the deletion.
		await this.downloads.cancelAll();
		return deleteModelFiles(this.modelsDir, ".bin");
	}

	// ---- diagnostics

	async checkFFmpegAvailability(): Promise<FFmpegAvailabilityResult> {
		// An answer given at 1,000 ms holds until 31,000 ms: at 30,999 it is repeated, at 31,000
		// FFmpeg is looked for again.
		if (!this.ffmpegAnswer || this.ffmpegAnswer.expiresAt <= this.now()) {
			const path = this.needs.ffmpeg.getFFmpegPath();
			const result = path ? { available: true, path } : { available: false, error: "FFmpeg not found" };
			this.ffmpegAnswer = { result, expiresAt: this.now() + FFMPEG_ANSWER_TTL_MS };
		}
		return this.ffmpegAnswer.result;
	}
	async getDiagnostics(): Promise<AudioDiagnosticsResult> {
		const { app, ffmpeg } = this.needs;
		// Diagnostics should show the present state, so the path is looked up afresh and the
		// remembered answer above is passed over.
		ffmpeg.clearCache();
		const ffmpegPath = ffmpeg.getFFmpegPath();
		const serverPath = this.serverManager.getServerBinaryPath();
		// A folder that cannot be read, for instance because it does not exist yet, counts as
		// empty. The names come from the files and not from the catalogue:
		// "ggml-large-v3-turbo.bin" is listed as "large-v3-turbo", and files of another pattern
		// are dropped.
		const files = await readdir(this.modelsDir).catch(() => []);
		return {
			platform: process.platform,
			arch: process.arch,
			resourcesPath: app.resourcesPath,
			isPackaged: app.packaged,
			ffmpeg: { available: ffmpegPath !== null, path: ffmpegPath, error: ffmpegPath ? null : "Not found" },
			whisperServer: { available: serverPath !== null, path: serverPath },
			modelsDir: this.modelsDir,
			models: files.flatMap((file) => /^ggml-(.*)\.bin$/.exec(file)?.[1] ?? []),
		};
	}
	logDependencyStatus(): void {
		const program = (path: string | null) => ({ available: path !== null, path });
		const whisperServer = program(this.serverManager.getServerBinaryPath());
		const ffmpeg = program(this.needs.ffmpeg.getFFmpegPath());
		const models = Object.keys(this.getWhisperModels())
			.map((name) => describeModelFile(name, this.getModelPath(name)))
			.filter(({ downloaded }) => downloaded)
			.map(({ model, size_mb }) => ({ name: model, size: `${size_mb}MB` }));
		// Logged once as data and then again line by line for people to read.
		this.log.info("Corvalen dependency check", { whisperServer, ffmpeg, models });
		const found = ({ path }: { path: string | null }) => (path ? `✓ ${path}` : "✗ Not found");
		this.log.info(`[Dependencies] whisper-server: ${found(whisperServer)}`);
		this.log.info(`[Dependencies] FFmpeg: ${found(ffmpeg)}`);
		const list = models.map(({ name, size }) => `${name} (${size})`).join(", ");
		this.log.info(`[Dependencies] Models: ${list || "None downloaded"}`);
	}
}
