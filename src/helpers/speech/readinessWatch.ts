import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { ShellApp } from "#types/shell.ts";
import type { SpeechReadiness, SpeechSetup } from "#types/speechReadiness.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { decideReadiness } from "#utils/speech/speechReadiness.ts";
import type { FFmpegUtils } from "./ffmpegUtils.ts";
import type { SpeechSettings } from "./speechSettings.ts";
import type { WhisperManager } from "./whisperManager.ts";

const POLL_MS = 1000;
/** The one that the set-up fetches. */
const DEFAULT_MODEL = "base";
const FFMPEG_CURES: Partial<Record<NodeJS.Platform, string>> = {
	darwin: "brew install ffmpeg",
	win32: "winget install ffmpeg",
};

export interface ReadinessNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	app: Pick<ShellApp, "appPath">;
	whisperManager: Pick<
		WhisperManager,
		"checkWhisperInstallation" | "checkModelStatus" | "getModelPath" | "startServer"
	>;
	ffmpeg: Pick<FFmpegUtils, "getFFmpegPath">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
	env?: NodeJS.ProcessEnv;
}

/** Knows what speech on this computer still waits for, and tells the windows whenever that changes. */
export class ReadinessWatch {
	private readonly env: NodeJS.ProcessEnv;
	private readonly timer: NodeJS.Timeout | undefined;
	private told: SpeechReadiness | null = null;

	constructor(private readonly needs: ReadinessNeeds) {
		this.env = needs.env ?? process.env;
		if (!this.env.CORVALEN_SETUP_STATE) return; // nothing comes by itself: windows ask again when they are used
		this.timer = setInterval(() => inBackground(debugLogger, "Watching the set-up", this._follow()), POLL_MS);
		this.timer.unref();
	}
	stop(): void {
		clearInterval(this.timer);
	}

	/** For the model that the user has chosen, unless another one is named. */
	async look(model = this._chosenModel()): Promise<SpeechReadiness> {
		const { app, whisperManager, ffmpeg } = this.needs;
		const [engine, file] = await Promise.all([
			whisperManager.checkWhisperInstallation(),
			whisperManager.checkModelStatus(model),
		]);
		const has = { engine: engine.installed, model: file.downloaded, ffmpeg: ffmpeg.getFFmpegPath() !== null };
		const setup = has.engine && has.model ? null : await this._readSetup();
		return decideReadiness({
			has,
			cures: {
				engine: join(app.appPath, "resources", "bin", `whisper-server-${process.platform}-${process.arch}`),
				model: whisperManager.getModelPath(model),
				ffmpeg: FFMPEG_CURES[process.platform] ?? "sudo apt install ffmpeg",
			},
			setup: setup && model !== DEFAULT_MODEL ? { ...setup, model: "ready" } : setup,
		});
	}

	private _chosenModel(): string {
		return this.env.LOCAL_WHISPER_MODEL || DEFAULT_MODEL;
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

	private async _follow(): Promise<void> {
		const model = this._chosenModel();
		const now = await this.look(model);
		const before = this.told;
		if (JSON.stringify(now) === JSON.stringify(before)) return;
		this.told = now;
		this.needs.broadcastToWindows("speech-readiness-changed", now);
		if (now.state !== "ready") return;
		this.stop();
		if (before && this.env.LOCAL_TRANSCRIPTION_PROVIDER === "whisper") await this._warmUp(model);
	}
	/** The application's start found nothing to start: the first dictation would wait for the server. */
	private async _warmUp(model: string): Promise<void> {
		const { whisperManager, speechSettings } = this.needs;
		await whisperManager.startServer(model, speechSettings.getWhisperVadOptionsForContext("dictation"));
	}
}
