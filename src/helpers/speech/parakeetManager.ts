/*
 * Connects the parts of local Parakeet recognition: it checks names and files, has audio
 * converted, and passes the work on to a server process, a download queue and the functions for
 * model folders. A transcription goes from raw audio through FFmpeg to the server, which starts by
 * itself when needed. A download goes from archive to unpacked folder and then starts the server
 * with the new model. The catalogue is asked anew on each use and decides which names are valid,
 * while the files on disk decide what counts as installed.
 */
import { existsSync, statSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DownloadRegistry, DownloadWork } from "#helpers/catalogue/downloadRegistry.ts";
import { MissingProgram } from "#helpers/catalogue/downloads/archive.ts";
import { cleanupStaleDownloads, requireSpace } from "#helpers/catalogue/downloads/housekeeping.ts";
import type { ParakeetModelInfo } from "#models/builtInCatalogue.ts";
import type {
	CancelDownloadResult,
	LocalTranscriptionOptions,
	ParakeetCheckResult,
	ParakeetDiagnosticsResult,
	ParakeetModelDeleteResult,
	ParakeetModelResult,
	ParakeetModelsListResult,
	ParakeetServerStatus,
	ParakeetTranscriptionResult,
	ServerStartResult,
	SpeechModelsDeleteResult,
} from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";
import { getModelsDirForService, toAudioBytes } from "./modelFiles.ts";
import {
	deleteModelFolder,
	deleteModelFolders,
	describeModelFolder,
	installModel,
	isModelFolder,
} from "./parakeetModels.ts";
import { ParakeetServerManager, type ParakeetServerNeeds } from "./parakeetServer.ts";
import { fetchSpeechAsset, SpeechDownloads, sizeOf, type TellProgress } from "./speechDownload.ts";

export const DEFAULT_PARAKEET = "parakeet-tdt-0.6b-v3";
/** The archive and what is unpacked from it lie side by side. */
const SPACE_FACTOR = 2.5;
const PURPOSE = " to download and extract model";
const scope = "parakeet";

export interface ParakeetManagerNeeds extends Pick<ParakeetServerNeeds, "pidFile"> {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "packaged">;
	ffmpeg: Pick<FFmpegUtils, "toSpeechWav">;
	downloadRegistry: DownloadRegistry;
	/** Hidden ones included: a retired model that is installed goes on working. */
	getParakeetModels: () => Record<string, ParakeetModelInfo>;
	modelsDir?: string;
	log?: Log;
}
interface TranscriptionOptions extends LocalTranscriptionOptions {
	signal?: AbortSignal;
	/** A long recording is recognised piece by piece. */
	onProgress?: (done: number, total: number) => void;
}

/** Speech recognition by Parakeet on this machine: its models, its server and what it answers. */
export class ParakeetManager {
	private readonly server: ParakeetServerManager;
	private readonly downloads: SpeechDownloads;
	private readonly modelsDir: string;
	private readonly log: Log;

	constructor(private readonly needs: ParakeetManagerNeeds) {
		this.log = needs.log ?? debugLogger;
		this.modelsDir = needs.modelsDir ?? getModelsDirForService("parakeet");
		// The log comes after the spread, so that the server writes to the same one as the manager
		// even when the caller gave none.
		this.server = new ParakeetServerManager({ ...needs, log: this.log });
		this.downloads = new SpeechDownloads("parakeet", needs.downloadRegistry);
	}

	// ---- recognition

	async transcribeLocalParakeet(
		audio: unknown,
		{ model = "", signal, ...options }: TranscriptionOptions = {},
	): Promise<ParakeetTranscriptionResult> {
		// The program and the model are checked before any audio is converted, so a missing
		// installation fails early and with a message for the user.
		if (!this.server.getBinaryPath()) {
			throw new Error("sherpa-onnx binary not found. Please ensure the app is installed correctly.");
		}
		const name = model || DEFAULT_PARAKEET;
		// Object.hasOwn keeps inherited names such as "toString" from passing as models. An
		// unknown name also ends the condition below before getModelPath(), which would throw a
		// different message.
		const isKnown = Object.hasOwn(this.needs.getParakeetModels(), name);
		if (!isKnown || !isModelFolder(this.getModelPath(name))) {
			throw new Error(`Parakeet model "${name}" not downloaded. Please download it from Settings.`);
		}
		const wav = await this.needs.ffmpeg.toSpeechWav(toAudioBytes(audio), signal);
		const folder = { name, folder: this.getModelPath(name) };
		return this.server.transcribe(folder, wav, { signal, ...options });
	}

	// ---- server

	/** Starts the server before it is asked for; a failure is only logged. */
	async initializeAtStartup({ localTranscriptionProvider = "", parakeetModel = "" } = {}): Promise<void> {
		void cleanupStaleDownloads(this.modelsDir); // nothing here waits for it
		const path = this.server.getBinaryPath();
		// Listed even if no server is going to start, because the log below names the installed
		// models.
		const installed = (await this.listParakeetModels()).models.filter(({ downloaded }) => downloaded);
		this.log.info(`[Parakeet] sherpa-onnx: ${path ? `✓ ${path}` : "✗ Not found"}`);
		this.log.info(
			`[Parakeet] Models: ${installed.map(({ model }) => model).join(", ") || "None downloaded"}`,
		);
		const skip = (reason: string) => this.log.debug("Skipping parakeet-ws pre-warm", { reason }, scope);
		// Only the first reason that applies is logged. The server is started ahead only if this
		// provider is selected, a model is chosen and the program exists.
		if (localTranscriptionProvider !== "nvidia") skip("provider not nvidia");
		else if (!parakeetModel) skip("no model selected");
		else if (!path) skip("server binary not available");
		else await this.startServer(parakeetModel);
	}
	async startServer(model: string): Promise<ServerStartResult> {
		const folder = this.getModelPath(model);
		if (!this.server.getBinaryPath()) {
			return { success: false, reason: "parakeet WS server binary not found" };
		}
		if (!isModelFolder(folder)) return { success: false, reason: `Model "${model}" not downloaded` };
		try {
			await this.server.start({ name: model, folder });
			// The port is 0 if the server was stopped again between its start and this line.
			return { success: true, port: this.getServerStatus().port ?? 0 };
		} catch (error) {
			this.log.error("Failed to start parakeet-ws", { error: errorMessage(error) }, scope);
			return { success: false, reason: errorMessage(error) };
		}
	}
	/**
	 * Unlike after dispose(), a later start or transcription may bring the server up again.
	 */
	stopServer(): Promise<void> {
		return this.server.stop();
	}
	/** When the application quits: nothing starts the server again. */
	dispose(): Promise<void> {
		return this.server.dispose();
	}
	getServerStatus(): ParakeetServerStatus {
		return this.server.getStatus();
	}
	async checkParakeetInstallation(): Promise<ParakeetCheckResult> {
		const path = this.server.getBinaryPath();
		// Both flags say only that the program was found; it isn't run here.
		return path ? { installed: true, working: true, path } : { installed: false, working: false };
	}

	// ---- models

	/** Only names of the catalogue ever become part of a path. */
	getModelPath(model: string): string {
		// A name must match a key exactly, so one like "../x" throws and never reaches join().
		const valid = Object.keys(this.needs.getParakeetModels());
		if (valid.includes(model)) return join(this.modelsDir, model);
		throw new Error(`Invalid Parakeet model: ${model}. Valid models: ${valid.join(", ")}`);
	}
	async checkModelStatus(model: string): Promise<ParakeetModelResult> {
		return describeModelFolder(model, this.getModelPath(model));
	}
	async listParakeetModels(): Promise<ParakeetModelsListResult> {
		const names = Object.keys(this.needs.getParakeetModels());
		const models = names.map((name) => describeModelFolder(name, this.getModelPath(name)));
		return { models, cache_dir: this.modelsDir, success: true };
	}
	/** What an earlier download has left is used again. The server then has the new model. */
	async downloadParakeetModel(model: string, tell?: TellProgress): Promise<ParakeetModelResult> {
		// `task` is what the download registry hands to its work. It is passed on whole, and
		// _install() takes the abort signal from its second place.
		const fetchModel: DownloadWork<ParakeetModelResult> = async (...task) => {
			const path = this.getModelPath(model);
			const info = this.needs.getParakeetModels()[model];
			// A complete folder is described at once, without a download. A folder that lacks a
			// file counts as not installed and is replaced.
			if (info && !isModelFolder(path)) {
				await this._install(info, path, () => tell?.({ type: "installing", model, percentage: 100 }), task);
				if (this.server.getBinaryPath()) {
					// Loading a model can take long, so the download reports its result without
					// waiting for it, and a failed start doesn't turn a finished download into a
					// failure.
					inBackground(this.log, "Starting a new speech model", this.startServer(model));
				}
			}
			return describeModelFolder(model, path);
		};
		return this.downloads.run(model, fetchModel, tell);
	}
	async cancelDownload(): Promise<CancelDownloadResult> {
		return this.downloads.cancel();
	}
	async deleteParakeetModel(model: string): Promise<ParakeetModelDeleteResult> {
		return deleteModelFolder(model, this.getModelPath(model));
	}
	async deleteAllParakeetModels(): Promise<SpeechModelsDeleteResult> {
		// Downloads are called off first, since one that still ran could put new files into the
		// folder while it is being emptied.
		await this.downloads.cancelAll();
		return deleteModelFolders(this.modelsDir);
	}

	/**
	 * Gets the archive, unpacks it with one retry and then removes it. It ends normally only when
	 * the whole model is in its place.
	 */
	private async _install(
		info: ParakeetModelInfo,
		path: string,
		onInstalling: () => void,
		task: Parameters<DownloadWork<unknown>>,
	): Promise<void> {
		const archive = `${path}.tar.bz2`;
		// A missing or empty archive gives 0 and is fetched. Any other size is taken as an archive
		// from an earlier attempt, and its content is tested only by unpacking.
		const isReused = (statSync(archive, { throwIfNoEntry: false })?.size ?? 0) > 0;
		const target = { path: archive, spaceFactor: SPACE_FACTOR, purpose: PURPOSE, isSizeUnpacked: true };
		// Fetching is given the space factor in `target`. A reused archive skips the fetch, so the
		// room for unpacking has to be checked here.
		if (isReused) await requireSpace(archive, sizeOf(info) * SPACE_FACTOR, target);
		else await fetchSpeechAsset(info, target, ...task);
		onInstalling();
		const [, signal] = task;
		await installModel(archive, path, info, signal)
			.catch((error: unknown) => {
				// A cancelled installation throws here instead of being tried again.
				signal.throwIfAborted();
				this.log.warn("Unpacking a model failed; trying once more", errorMessage(error), scope);
				return installModel(archive, path, info, signal);
			})
			.catch(async (error: unknown) => {
				signal.throwIfAborted(); // the archive stays for the next time
				// A freshly fetched archive is kept after a failure and gets one more chance at
				// the next download. If it fails then too, it is deleted, and the download after
				// that fetches a new one. A missing unpacking program says nothing about the
				// archive, which therefore stays.
				const isDamaged = isReused && !(error instanceof MissingProgram);
				if (isDamaged) await rm(archive, { force: true }); // it would fail for ever
				const failure = new Error(`Model installation failed: ${errorMessage(error)}`);
				// The code lets callers tell a failed installation from a failed download without
				// reading the message.
				throw Object.assign(failure, { code: "EXTRACTION_FAILED" });
			});
		// The model is already in place, so an archive that can't be removed mustn't make the
		// installation fail.
		await rm(archive, { force: true }).catch(() => {}); // it only takes room
	}

	async getDiagnostics(): Promise<ParakeetDiagnosticsResult> {
		const { app } = this.needs;
		const path = this.server.getBinaryPath();
		// A folder that is missing or can't be read gives an empty list, so the other facts are
		// still reported. The models come from the disk and not from the catalogue, so complete
		// folders with unlisted names appear too.
		const names = existsSync(this.modelsDir) ? await readdir(this.modelsDir).catch(() => []) : [];
		return {
			platform: process.platform,
			arch: process.arch,
			resourcesPath: app.resourcesPath,
			isPackaged: app.packaged,
			sherpaOnnx: { available: path !== null, path },
			modelsDir: this.modelsDir,
			models: names.filter((name) => isModelFolder(join(this.modelsDir, name))),
		};
	}
}
