import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { installCommand } from "#helpers/app/processes/installCommand.ts";
import type { DownloadRegistry } from "#helpers/catalogue/downloadRegistry.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import { findLlamaBuilds } from "#helpers/reasoning/llamaBuilds.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import type { ModelDownload, SpeechReadiness, SpeechSetup } from "#types/speechReadiness.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { decideReadiness } from "#utils/speech/speechReadiness.ts";
import { type SpeechHearer, whoHears } from "#utils/speech/whoHears.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";
import { FIRST_MODEL, FirstModel, type FirstModelNeeds } from "./firstModel.ts";
import { DEFAULT_PARAKEET, type ParakeetManager } from "./parakeetManager.ts";
import { parakeetProgram } from "./parakeetServer.ts";
import type { SpeechSettings } from "./speechSettings.ts";
import type { WhisperManager } from "./whisperManager.ts";

const POLL_MS = 1000;
const isModelMissing = (readiness: SpeechReadiness | null): boolean =>
	readiness?.state === "missing" && readiness.what === "model";
const DEFAULT_MODELS = { whisper: FIRST_MODEL, parakeet: DEFAULT_PARAKEET };

export interface ReadinessNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	databaseManager: FirstModelNeeds["databaseManager"];
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	whisperManager: Pick<
		WhisperManager,
		| "checkWhisperInstallation"
		| "checkModelStatus"
		| "getModelPath"
		| "startServer"
		| "listWhisperModels"
		| "downloadWhisperModel"
	>;
	parakeetManager: Pick<
		ParakeetManager,
		"checkParakeetInstallation" | "checkModelStatus" | "getModelPath" | "startServer"
	>;
	modelManager: Pick<ModelManager, "isModelDownloaded" | "prewarmServer">;
	downloadRegistry: Pick<DownloadRegistry, "list">;
	ffmpeg: Pick<FFmpegUtils, "getFFmpegPath">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
	env?: NodeJS.ProcessEnv;
}

/** One server for both: the agent's model would throw out the one that each dictation needs. */
export function findLanguageModel(env: NodeJS.ProcessEnv): string | undefined {
	const isCleanupLocal = (env.CLEANUP_PROVIDER || env.REASONING_PROVIDER) === "local";
	const cleanupModel = isCleanupLocal && (env.LOCAL_CLEANUP_MODEL || env.LOCAL_REASONING_MODEL);
	const agentModel = env.DICTATION_AGENT_PROVIDER === "local" && env.LOCAL_DICTATION_AGENT_MODEL;
	return cleanupModel || agentModel || undefined;
}

/**
 * Knows what the chosen speech and language models on this computer still wait for, and tells the windows whenever that
 * changes. Loads a model as soon as it can be used: the first dictation would wait for that.
 */
export class ReadinessWatch {
	private readonly env: NodeJS.ProcessEnv;
	private timer: NodeJS.Timeout | undefined;
	private readonly told: Partial<Record<EngineRole, { model: string; readiness: SpeechReadiness }>> = {};
	private speechLoad = Promise.resolve();
	private languageEngine: "unused" | "wanted" | "begun" = "unused";
	private readonly firstModel: FirstModel;
	/** Somebody has looked, and the chosen language model can be used. */
	onLanguageReady = (): void => {};

	constructor(private readonly needs: ReadinessNeeds) {
		this.env = needs.env ?? process.env;
		this.firstModel = new FirstModel(needs);
		if (!this.env.CORVALEN_SETUP_STATE) return; // nothing comes by itself
		this.watch();
		inBackground(debugLogger, "Fetching the first speech model", this.firstModel.fetch());
	}
	/** Looks every second until nothing is waited for. Also for those who have removed a model. */
	watch(): void {
		const follow = () => inBackground(debugLogger, "Watching the set-up", this._follow());
		this.timer ??= setInterval(follow, POLL_MS).unref();
	}
	stop(): void {
		clearInterval(this.timer);
		this.timer = undefined;
	}

	/** For what the user has chosen, unless something else is named. Who is heard elsewhere waits for nothing. */
	async look(hearer: SpeechHearer = this._chosen()): Promise<SpeechReadiness> {
		const { route: engine } = hearer;
		if (engine !== "whisper" && engine !== "parakeet") return { state: "ready" };
		const model = hearer.model || DEFAULT_MODELS[engine];
		const { app, whisperManager, parakeetManager, ffmpeg } = this.needs;
		const isWhisper = engine === "whisper";
		const manager = isWhisper ? whisperManager : parakeetManager;
		const program = isWhisper ? `whisper-server-${process.platform}-${process.arch}` : parakeetProgram();
		const [{ installed }, file] = await Promise.all([
			isWhisper ? whisperManager.checkWhisperInstallation() : parakeetManager.checkParakeetInstallation(),
			manager.checkModelStatus(model),
		]);
		return decideReadiness({
			has: { engine: installed, model: file.downloaded, ffmpeg: ffmpeg.getFFmpegPath() !== null },
			cures: {
				engine: join(app.appPath, "resources", "bin", program),
				model: manager.getModelPath(model),
				ffmpeg: installCommand("ffmpeg", { dnf: "ffmpeg-free" }),
			},
			engine: isWhisper && !installed ? await this._readSetup() : null,
			download: this._findDownload(`${engine}:${model}`),
		});
	}
	/** For what the user has chosen. Windows hear of all that changes from then on. */
	async lookForSpeech(): Promise<SpeechReadiness> {
		const chosen = this._chosen();
		const readiness = await this.look(chosen);
		const isNew = this._tell("speech", { model: JSON.stringify(chosen), readiness });
		if (isNew) this._warmUp("speech");
		return readiness;
	}
	/** The same of the language model. Its engine is built for whoever asks, where there is none. */
	async lookForLanguage(): Promise<SpeechReadiness> {
		if (this.languageEngine === "unused") this.languageEngine = "wanted";
		const { app, modelManager } = this.needs;
		const model = findLanguageModel(this.env);
		const setup = await this._readSetup();
		const readiness = decideReadiness({
			has: {
				engine: findLlamaBuilds(app).length > 0,
				model: !model || (await modelManager.isModelDownloaded(model)),
				ffmpeg: true,
			},
			cures: {
				engine: join(app.appPath, "resources", "bin", `llama-server-${process.platform}-${process.arch}`),
				model: "",
				ffmpeg: "",
			},
			engine: setup?.language ?? null,
			download: this._findDownload(`llm:${model}`),
		});
		const isWanted = readiness.state === "building" && this.languageEngine === "wanted";
		if (isWanted && setup?.engine !== "building") {
			this.languageEngine = "begun";
			this._buildLanguageEngine();
		}
		if (this._tell("text", { model: model ?? "", readiness })) this._warmUp("text");
		if (readiness.state === "ready" && model) this.onLanguageReady();
		return readiness;
	}

	private _chosen(): SpeechHearer {
		return whoHears(this.needs.databaseManager.getKeptSettings());
	}
	private async _readSetup(): Promise<SpeechSetup | null> {
		const file = this.env.CORVALEN_SETUP_STATE;
		if (!file) return null;
		try {
			return JSON.parse(await readFile(file, "utf8")) as SpeechSetup;
		} catch {
			return null; // it has told nothing yet
		}
	}
	/** Of a model's file; null when nobody fetches it. */
	private _findDownload(id: string): ModelDownload | null {
		const { trouble } = this.firstModel;
		const job = this.needs.downloadRegistry.list().find((running) => running.id === id);
		if (trouble && id === `whisper:${FIRST_MODEL}` && !(job && trouble.state === "failed")) return trouble;
		return job ? { state: "fetching", received: job.receivedBytes, total: job.totalBytes ?? 0 } : null;
	}

	private async _follow(): Promise<void> {
		const [speech, language] = await Promise.all([
			this.lookForSpeech(),
			this.languageEngine === "unused" ? null : this.lookForLanguage(),
		]);
		const isLanguageOver =
			!isModelMissing(language) && !["building", "fetching"].includes(language?.state ?? "");
		if (speech.state === "ready" && isLanguageOver) this.stop();
	}
	/** Answers whether a model can be used that couldn't be before. At the start others load it. */
	private _tell(of: EngineRole, now: { model: string; readiness: SpeechReadiness }): boolean {
		const before = this.told[of];
		this.told[of] = now;
		const { readiness } = now;
		if (JSON.stringify(readiness) !== JSON.stringify(before?.readiness)) {
			this.needs.broadcastToWindows(`${of}-readiness-changed`, readiness);
		}
		if (readiness.state !== "ready") this.watch();
		const isSame = before?.readiness.state === "ready" && before.model === now.model;
		return readiness.state === "ready" && before !== undefined && !isSame;
	}

	/** In a process that goes on when the application ends. */
	private _buildLanguageEngine(): void {
		const program = join(this.needs.app.appPath, "scripts", "setup", "languageProgram.mjs");
		const child = startProcess(process.execPath, [program, this.env.CORVALEN_SETUP_STATE ?? ""], {
			detached: true,
			stdio: "ignore",
		});
		child.once("error", (error) => debugLogger.warn("The language engine can't be built", error));
		child.unref();
	}
	/**
	 * One speech model after the other, each the one chosen by then: a dictation would wait for all that were only passed. The
	 * load of a language model ends for the next one.
	 */
	private _warmUp(of: EngineRole): void {
		if (of === "text") return inBackground(debugLogger, "Loading the language model", this._loadLanguage());
		const loaded = this.speechLoad.then(() => this._loadSpeech());
		this.speechLoad = loaded.catch(() => {});
		inBackground(debugLogger, "Loading the speech model", loaded);
	}
	private async _loadSpeech(): Promise<void> {
		const { whisperManager, parakeetManager, speechSettings } = this.needs;
		const { route, model } = this._chosen();
		if (route === "parakeet") await parakeetManager.startServer(model || DEFAULT_MODELS.parakeet);
		if (route !== "whisper") return;
		const vad = speechSettings.getWhisperVadOptionsForContext("dictation");
		await whisperManager.startServer(model || DEFAULT_MODELS.whisper, vad);
	}
	private async _loadLanguage(): Promise<void> {
		const model = findLanguageModel(this.env);
		if (model) await this.needs.modelManager.prewarmServer(model);
	}
}
