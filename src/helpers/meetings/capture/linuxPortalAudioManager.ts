/*
 * Captures what Linux plays through a helper program, once the user has agreed. A probe tells what
 * the helper can do; requestAccess puts the question unless a restore token is stored, then has
 * the helper grant access and keeps the token it returns; start hands that token to the capture.
 * Status lines of the running helper come back through _hear, which renews the token or deletes it
 * after a refusal. The token file thus outlives the application, while a "no" is held in memory
 * only.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import {
	type AppFolders,
	makeExecutable,
	resolveHelperBinary,
} from "#helpers/app/processes/helperPrograms.ts";
import { runTool, ToolTimeout } from "#shell/processes/runTool.ts";
import type { ShellApp, ShellDialogs } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { CaptureChild, type CaptureSinks, type StatusLine } from "./captureChild.ts";

const REQUEST_TIMEOUT_MS = 90_000;
const START_TIMEOUT_MS = 15_000;
/** Nobody misses the others in a sentence. */
const CONVERSATION_MS = 20_000;
const TOKEN_FILE_NAME = ".linux-system-audio-restore-token.json";
/**
 * Error codes after which the stored token is thrown away. Typed as unknown so that includes
 * accepts the unchecked code of a status line.
 */
const TOKEN_REFUSALS: readonly unknown[] = ["restore_failed", "permission_denied", "portal_denied"];

interface PortalNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	dialogs: Pick<ShellDialogs, "message">;
	/** A whole conversation has passed, and its recording has one side only. */
	onUnanswered?(): void;
	platform?: string;
	log?: Pick<Log, "warn">;
}
/**
 * Gives trimmed text or null: " abc " becomes "abc", while blanks alone and anything but a string
 * become null.
 */
const textOf = (value: unknown): string | null => (typeof value === "string" && value.trim()) || null;

/**
 * What the answer leaves out counts as not supported, so an object with nothing but an error
 * yields a complete capability that is unavailable. supportsPersistentGrant, on which requests and
 * starts depend, needs everything at once: with all portal features but no native capture it is
 * false.
 */
function toCapability(answer: Record<string, unknown>) {
	const has = (name: string) => Boolean(answer[name]);
	const available = answer.ok === true;
	const supportsPersistentPortalGrant =
		available && has("supportsPersistMode") && has("supportsRestoreToken") && has("supportsSystemAudio");
	const supportsNativeCapture = has("supportsNativeCapture");
	return {
		available,
		portalVersion: Number.isFinite(answer.portalVersion) ? (answer.portalVersion as number) : null,
		supportsPersistentPortalGrant,
		supportsNativeCapture,
		supportsPersistentGrant: supportsPersistentPortalGrant && supportsNativeCapture,
		supportsSystemAudio: has("supportsSystemAudio"),
		error: typeof answer.error === "string" ? answer.error : null,
	};
}
export type LinuxPortalCapability = ReturnType<typeof toCapability>;

/** Speaks with the sound server. */
export const findSoundHelper = (app: AppFolders): string | null => {
	const name = "linux-system-audio-helper";
	// On an x64 computer the candidates are linux-system-audio-helper-x64 and the plain name.
	return resolveHelperBinary([`${name}-${process.arch}`, name], app);
};

/** What the computer plays, on Linux. No system dialog guards it there, so the user is asked before the first time. */
export class LinuxPortalAudioManager {
	private capability: Promise<LinuxPortalCapability> | null = null;
	private asking: Promise<boolean> | null = null;
	private hasDeclined = false;
	/** Ends the question that came with a recording. */
	private question = new AbortController();
	private readonly tokenFile: string;
	private readonly log: Pick<Log, "warn">;
	private readonly capture: CaptureChild;

	constructor(private readonly needs: PortalNeeds) {
		this.log = needs.log ?? debugLogger;
		this.tokenFile = join(needs.app.dataPath, TOKEN_FILE_NAME);
		this.capture = new CaptureChild({
			name: "Linux portal audio helper",
			startTimeoutMs: START_TIMEOUT_MS,
			texts: {
				timedOut: "Timed out starting Linux portal system audio capture.",
				failed: "Linux portal system audio capture failed",
			},
			onLine: (line) => this._hear(line),
			log: this.log,
		});
	}

	resolveBinary(): string | null {
		return findSoundHelper(this.needs.app);
	}

	/** Never fails. Only a good answer is kept: the sound server may come later. */
	async getCapability(): Promise<LinuxPortalCapability> {
		this.capability ??= this._probe();
		const asked = this.capability;
		const capability = await asked;
		// Only the probe that was awaited here is dropped. Another caller may have cleared it
		// already and begun a new one, which must stay.
		if (!capability.available && this.capability === asked) this.capability = null;
		return capability;
	}
	private async _probe(): Promise<LinuxPortalCapability> {
		const { platform = process.platform } = this.needs;
		if (platform !== "linux") return toCapability({ error: "Not running on Linux." });
		if (!this.resolveBinary())
			return toCapability({ error: "Linux portal system audio helper binary not found." });
		try {
			return toCapability(await this._runJsonCommand("probe"));
		} catch (error) {
			this.log.warn(
				"[LinuxPortalAudioManager] Capability probe failed",
				{ error: errorMessage(error) },
				"meeting",
			);
			return toCapability({ error: errorMessage(error) });
		}
	}

	getStoredRestoreToken(): string | null {
		try {
			// A missing file, broken JSON, a literal null and a blank token all end as null.
			return textOf(JSON.parse(readFileSync(this.tokenFile, "utf8"))?.restoreToken);
		} catch {
			return null;
		}
	}
	hasStoredRestoreToken(): boolean {
		return this.getStoredRestoreToken() !== null;
	}

	/** The user's own wish: a "no" of earlier is asked again. Answers whether sound may be captured. */
	async requestAccess({ isUnasked = false } = {}): Promise<boolean> {
		const { available, supportsPersistentGrant } = await this.getCapability();
		if (!available || !supportsPersistentGrant) return false;
		// Requests that come while one is under way share its answer, and isUnasked of the first
		// one counts for all of them.
		this.asking ??= this._ask(isUnasked).finally(() => {
			this.asking = null;
		});
		return this.asking;
	}
	private async _ask(isUnasked: boolean): Promise<boolean> {
		// A stored token spares the user the question, but the helper is still asked for the grant
		// below, which may bring a new token.
		if (!this.hasStoredRestoreToken()) {
			// An aborted signal stays aborted, so each question needs a new controller; with the
			// old one, a stop from an earlier recording would end it at once.
			this.question = new AbortController();
			const { signal } = this.question;
			const askedAt = performance.now();
			// Button 0 grants, button 1 puts it off. An unasked question has 1 as its default, so
			// that a key pressed by chance agrees to nothing. Only such a question gets the
			// signal: one that the user called for isn't tied to a recording.
			const answer = await this.needs.dialogs.message({
				type: "question",
				title: i18nMain.t("onboarding.permissions.systemAudioTitle"),
				message: i18nMain.t("notes.capture.systemAudioAsked.question"),
				buttons: [i18nMain.t("notes.onboarding.systemAudio.grant"), i18nMain.t("chat.live.banner.notNow")],
				defaultId: isUnasked ? 1 : 0,
				cancelId: 1,
				isUnasked,
				...(isUnasked && { signal, place: i18nMain.t("upcoming.questionApart") }),
			});
			// A question cut off by the end of the recording is no refusal, so hasDeclined stays
			// as it was and the next recording may ask again. One cut off after 5 seconds passes
			// silently, one after 30 seconds is reported.
			if (isUnasked && signal.aborted) {
				if (performance.now() - askedAt > CONVERSATION_MS) this.needs.onUnanswered?.();
				return false;
			}
			this.hasDeclined = answer !== 0;
			if (this.hasDeclined) return false;
		}
		const { granted, restoreToken } = await this._runJsonCommand("grant");
		const token = textOf(restoreToken);
		// Awaited, because start reads the token from the file right after this answer.
		if (token) await this._store(token);
		// A grant without a token counts as none.
		return granted === true && token !== null;
	}

	/** Answers false where there is no helper, or the user said no: then nobody is asked again until the next start. */
	async start(sinks: CaptureSinks, isWanted: () => boolean): Promise<boolean> {
		if (!(await this.getCapability()).supportsPersistentGrant) return false;
		const ask = () => this.requestAccess({ isUnasked: true });
		// A stored token skips the question. Without one, an earlier "no" ends it here, and
		// otherwise the answer decides.
		if (!this.hasStoredRestoreToken() && (this.hasDeclined || !(await ask()))) return false;
		// The question may have stood open for minutes, and the recording may have ended
		// meanwhile.
		if (!isWanted()) return false;
		// Read anew, since the request may just have stored it. If it couldn't be written, the
		// helper starts without the option.
		const token = this.getStoredRestoreToken();
		await this.capture.start(
			this._prepareBinary(),
			["start", ...(token ? ["--restore-token", token] : [])],
			sinks,
		);
		return true;
	}
	stop(): Promise<void> {
		// Has no effect when no question is open.
		this.question.abort();
		return this.capture.stop();
	}

	private _hear({ type, code, message, restoreToken }: StatusLine): void {
		const token = textOf(restoreToken);
		// Nobody waits for this, which leaves no unhandled rejection: the capability doesn't fail,
		// and _store catches its own write errors.
		if (type === "start" && token) void this._store(token);
		if (type === "warning") this.log.warn("Linux portal system audio warning", { code, message }, "meeting");
		// An error with any of the listed codes removes the token, a warning only with
		// restore_failed. A warning with permission_denied therefore keeps it.
		const isRefused = type === "error" ? TOKEN_REFUSALS.includes(code) : code === "restore_failed";
		if (isRefused && (type === "error" || type === "warning")) rmSync(this.tokenFile, { force: true });
	}
	private async _store(restoreToken: string): Promise<void> {
		const { portalVersion } = await this.getCapability();
		const record = { restoreToken, portalVersion, updatedAt: new Date().toISOString() };
		try {
			replaceFile(this.tokenFile, JSON.stringify(record, null, 2));
		} catch (error) {
			const meta = { error: errorMessage(error) };
			this.log.warn("[LinuxPortalAudioManager] Failed to persist restore token", meta, "meeting");
		}
	}

	private _prepareBinary(): string {
		const path = this.resolveBinary();
		if (!path)
			throw new Error("Linux portal system audio helper not found. Build the helpers before packaging.");
		makeExecutable(path);
		return path;
	}
	private async _runJsonCommand(command: "probe" | "grant"): Promise<Record<string, unknown>> {
		const run = runTool(this._prepareBinary(), [command], { timeoutMs: REQUEST_TIMEOUT_MS });
		const { code, stdout, stderr } = await run.catch((error: unknown) => {
			// Only a timeout gets a new message; a helper that couldn't be run passes its own
			// error on.
			if (!(error instanceof ToolTimeout)) throw error;
			throw new Error(`Linux portal helper timed out running ${command}.`);
		});
		const output = stdout.trim();
		// The helper's own words come first, from standard error, then from standard output; the
		// bare exit code is the last resort.
		if (code !== 0) throw new Error(stderr.trim() || output || `exit code ${code}`);
		try {
			// Empty output is read as an empty object, which means unavailable to a probe and not
			// granted to a request.
			return JSON.parse(output || "{}");
		} catch {
			throw new Error(`Linux portal helper returned invalid JSON for ${command}: ${output.slice(0, 200)}`);
		}
	}
}
