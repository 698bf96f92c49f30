import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { installCommand } from "#helpers/app/processes/installCommand.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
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
	app: Pick<ShellApp, "appPath">;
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

/** Knows what speech on this computer still waits for, and tells the windows whenever that changes. */
export class ReadinessWatch {
	private readonly env: NodeJS.ProcessEnv;
	private readonly timer: NodeJS.Timeout | undefined;
	private told: SpeechReadiness | null = null;
	private readonly firstModel: FirstModel;

	constructor(private readonly needs: ReadinessNeeds) {
		this.env = needs.env ?? process.env;
		this.firstModel = new FirstModel(needs.whisperManager);
		if (!this.env.CORVALEN_SETUP_STATE) return; // nothing comes by itself: windows ask again when they are used
		this.timer = setInterval(() => inBackground(debugLogger, "Watching the set-up", this._follow()), POLL_MS);
		this.timer.unref();
		inBackground(debugLogger, "Fetching the first speech model", this.firstModel.fetch());
	}
	stop(): void {
		clearInterval(this.timer);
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
			const { engine, problem } = JSON.parse(await readFile(file, "utf8")) as SpeechSetup;
			const { state } = this.firstModel;
			return { ...state, engine, problem: problem ?? state.problem };
		} catch {
			return null; // it has told nothing yet
		}
	}

	private async _follow(): Promise<void> {
		const chosen = this._chosen();
		const now = await this.look(chosen);
		const before = this.told;
		if (JSON.stringify(now) === JSON.stringify(before)) return;
		this.told = now;
		this.needs.broadcastToWindows("speech-readiness-changed", now);
		if (now.state !== "ready") return;
		this.stop();
		if (before && this.env.LOCAL_TRANSCRIPTION_PROVIDER) await this._warmUp(chosen);
	}
	/** The application's start found nothing to start: the first dictation would wait for the server. */
	private async _warmUp({ engine, model = DEFAULT_MODELS[engine] }: EngineChoice): Promise<void> {
		const { whisperManager, parakeetManager, speechSettings } = this.needs;
		if (engine === "parakeet") await parakeetManager.startServer(model);
		else await whisperManager.startServer(model, speechSettings.getWhisperVadOptionsForContext("dictation"));
	}
}
