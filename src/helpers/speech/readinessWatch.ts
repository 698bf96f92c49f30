import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { installCommand } from "#helpers/app/processes/installCommand.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import { findLlamaBuilds } from "#helpers/reasoning/llamaBuilds.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import type { SpeechReadiness, SpeechSetup } from "#types/speechReadiness.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { decideReadiness } from "#utils/speech/speechReadiness.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";
import { FIRST_MODEL, FirstModel } from "./firstModel.ts";
import { DEFAULT_PARAKEET, type ParakeetManager } from "./parakeetManager.ts";
import { parakeetProgram } from "./parakeetServer.ts";
import type { SpeechSettings } from "./speechSettings.ts";
import type { WhisperManager } from "./whisperManager.ts";

const POLL_MS = 1000;
const DEFAULT_MODELS = { whisper: FIRST_MODEL, parakeet: DEFAULT_PARAKEET };

export interface ReadinessNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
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
	ffmpeg: Pick<FFmpegUtils, "getFFmpegPath">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
	env?: NodeJS.ProcessEnv;
}

export interface EngineChoice {
	engine: "whisper" | "parakeet";
	/** The engine's default when absent. */
	model?: string;
}

/**
 * Knows what speech and language models on this computer still wait for, and tells the windows whenever that changes.
 */
export class ReadinessWatch {
	private readonly env: NodeJS.ProcessEnv;
	private timer: NodeJS.Timeout | undefined;
	private readonly told: Partial<Record<"speech" | "language", SpeechReadiness>> = {};
	private languageEngine: "unused" | "wanted" | "begun" = "unused";
	/** Loads the chosen language model once its engine is built: the first dictation would wait for it. */
	warmUpLanguageModel: () => void = () => {};
	private readonly firstModel: FirstModel;

	constructor(private readonly needs: ReadinessNeeds) {
		this.env = needs.env ?? process.env;
		this.firstModel = new FirstModel(needs.whisperManager);
		if (!this.env.CORVALEN_SETUP_STATE) return; // nothing comes by itself: windows ask again when they are used
		this._watch();
		inBackground(debugLogger, "Fetching the first speech model", this.firstModel.fetch());
	}
	private _watch(): void {
		const follow = () => inBackground(debugLogger, "Watching the set-up", this._follow());
		this.timer ??= setInterval(follow, POLL_MS).unref();
	}
	stop(): void {
		clearInterval(this.timer);
		this.timer = undefined;
	}

	/** For what the user has chosen, unless something else is named. */
	async look(
		{ engine, model = DEFAULT_MODELS[engine] }: EngineChoice = this._chosen(),
	): Promise<SpeechReadiness> {
		const { app, whisperManager, parakeetManager, ffmpeg } = this.needs;
		const isWhisper = engine === "whisper";
		const manager = isWhisper ? whisperManager : parakeetManager;
		const program = isWhisper ? `whisper-server-${process.platform}-${process.arch}` : parakeetProgram();
		const [{ installed }, file] = await Promise.all([
			isWhisper ? whisperManager.checkWhisperInstallation() : parakeetManager.checkParakeetInstallation(),
			manager.checkModelStatus(model),
		]);
		const has = { engine: installed, model: file.downloaded, ffmpeg: ffmpeg.getFFmpegPath() !== null };
		const setup = isWhisper && !(has.engine && has.model) ? await this._readSetup() : null;
		return decideReadiness({
			has,
			cures: {
				engine: join(app.appPath, "resources", "bin", program),
				model: manager.getModelPath(model),
				ffmpeg: installCommand("ffmpeg", { dnf: "ffmpeg-free" }),
			},
			setup: setup && model !== DEFAULT_MODELS.whisper ? { ...setup, model: "ready" } : setup,
		});
	}

	/** For those who use a local language model: answers what it waits for, and has its engine built where none is. */
	prepareLanguageEngine(): Promise<SpeechReadiness> {
		if (this.languageEngine === "unused" && this.env.CORVALEN_SETUP_STATE) {
			this.languageEngine = "wanted";
			this._watch();
		}
		return this._lookForLanguage();
	}
	private async _lookForLanguage(setup?: SpeechSetup | null): Promise<SpeechReadiness> {
		const { app } = this.needs;
		const { language } = (setup ?? (await this._readSetup())) || {};
		const program = `llama-server-${process.platform}-${process.arch}`;
		return decideReadiness({
			has: { engine: findLlamaBuilds(app).length > 0, model: true, ffmpeg: true },
			cures: { engine: join(app.appPath, "resources", "bin", program), model: "", ffmpeg: "" },
			setup: language ? { model: "ready", received: 0, total: 0, ...language } : null,
		});
	}

	private _chosen(): EngineChoice {
		const { LOCAL_TRANSCRIPTION_PROVIDER, PARAKEET_MODEL, LOCAL_WHISPER_MODEL } = this.env;
		return LOCAL_TRANSCRIPTION_PROVIDER === "nvidia"
			? { engine: "parakeet", model: PARAKEET_MODEL || undefined }
			: { engine: "whisper", model: LOCAL_WHISPER_MODEL || undefined };
	}
	private async _readSetup(): Promise<SpeechSetup | null> {
		const file = this.env.CORVALEN_SETUP_STATE;
		if (!file) return null;
		try {
			const { engine, problem, language } = JSON.parse(await readFile(file, "utf8")) as SpeechSetup;
			const { state } = this.firstModel;
			return { ...state, engine, problem: problem ?? state.problem, language };
		} catch {
			return null; // it has told nothing yet
		}
	}

	private async _follow(): Promise<void> {
		const isOver = await Promise.all([this._followSpeech(), this._followLanguage()]);
		if (isOver.every(Boolean)) this.stop();
	}
	private async _followSpeech(): Promise<boolean> {
		const before = this.told.speech;
		if (before?.state === "ready") return true;
		const chosen = this._chosen();
		const now = await this.look(chosen);
		this._tell("speech", now);
		if (now.state !== "ready") return false;
		if (before && this.env.LOCAL_TRANSCRIPTION_PROVIDER) await this._warmUp(chosen);
		return true;
	}
	private async _followLanguage(): Promise<boolean> {
		if (this.languageEngine === "unused") return true;
		const setup = await this._readSetup();
		const isMissing = setup?.language?.engine === "building";
		if (isMissing && setup?.engine !== "building" && this.languageEngine === "wanted") {
			this.languageEngine = "begun";
			this._buildLanguageEngine();
		}
		const isNews = this._tell("language", await this._lookForLanguage(setup));
		if (isNews && this.languageEngine === "begun" && this.told.language?.state === "ready") {
			this.warmUpLanguageModel();
		}
		return !isMissing;
	}
	private _tell(engine: "speech" | "language", now: SpeechReadiness): boolean {
		if (JSON.stringify(now) === JSON.stringify(this.told[engine])) return false;
		this.told[engine] = now;
		this.needs.broadcastToWindows(`${engine}-readiness-changed`, now);
		return true;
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
	/** The application's start found nothing to start: the first dictation would wait for the server. */
	private async _warmUp({ engine, model = DEFAULT_MODELS[engine] }: EngineChoice): Promise<void> {
		const { whisperManager, parakeetManager, speechSettings } = this.needs;
		if (engine === "parakeet") await parakeetManager.startServer(model);
		else await whisperManager.startServer(model, speechSettings.getWhisperVadOptionsForContext("dictation"));
	}
}
