/*
 * Pastes through the desktop portal by running the helper with `--portal`, and keeps the restore
 * token between runs in a file in the cache folder. `paste` repeats the run while the user closes
 * the question unanswered, up to three times. A denial or any other failure ends it at once with
 * an error. The token is read before each run and replaced whenever the helper prints a new one.
 */
import { mkdirSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import type { RunTool } from "#shell/processes/runTool.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";

const MAX_PORTAL_RETRIES = 3;
/** The desktop may be asking the user. */
const PORTAL_LIMIT_MS = 15_000;
/**
 * Exit codes of the helper that get an error of their own; other codes except 0 are reported with
 * what it wrote to stderr.
 */
const DENIED = 3;
const NOT_COMPILED_IN = 5;

/** The desktop's own door for programs that press keys. The user is asked once; a token then stands for the answer. */
export class PortalPaste {
	/** Said no: not asked again until the next start. */
	isDenied = false;

	constructor(private readonly needs: { env: NodeJS.ProcessEnv; run: RunTool; log: Log }) {}

	async paste(helperPath: string, modeFlags: readonly string[]): Promise<void> {
		for (let attempt = 1; attempt <= MAX_PORTAL_RETRIES; attempt++) {
			if (await this._runPortalPaste(helperPath, modeFlags)) return;
			this.needs.log.warn(
				"The question for permission was closed without an answer",
				{ attempt },
				"clipboard",
			);
		}
		throw new Error("portal-dismissed");
	}

	/** False when the user closed the question. */
	private async _runPortalPaste(helperPath: string, modeFlags: readonly string[]): Promise<boolean> {
		const token = await this._readPortalToken();
		// Without a saved token the flag is left out entirely. A file that can't be read counts as
		// no token.
		const args = ["--portal", ...modeFlags, ...(token ? ["--restore-token", token] : [])];
		const { code, stdout, stderr } = await this.needs.run(helperPath, args, { timeoutMs: PORTAL_LIMIT_MS });
		if (code === DENIED) {
			// Set before the throw, so that whoever catches the error can already see it. `paste`
			// itself doesn't look at it: the caller decides whether to come here again.
			this.isDenied = true;
			throw new Error("portal-denied");
		}
		if (code === NOT_COMPILED_IN) throw new Error("portal support not compiled in");
		if (code !== 0) {
			const details = stderr.trim();
			throw new Error(`linux-fast-paste --portal exited with code ${code}${details && `: ${details}`}`);
		}
		const newToken = stdout.trim();
		if (newToken) this._savePortalToken(newToken);
		// Exit code 0 alone doesn't prove a paste. With a saved token and no output this is true;
		// with neither a saved nor a new token it is false, and `paste` tries again.
		return Boolean(newToken || token);
	}

	private _getPortalTokenPath(): string {
		// An empty `XDG_CACHE_HOME` counts as unset, and the path then starts at `.cache` in the
		// home folder.
		const { XDG_CACHE_HOME, HOME = homedir() } = this.needs.env;
		return join(XDG_CACHE_HOME || join(HOME, ".cache"), "orvasi", "portal-paste-token");
	}

	private async _readPortalToken(): Promise<string> {
		return readFile(this._getPortalTokenPath(), "utf8").then(
			(text) => text.trim(),
			() => "",
		);
	}

	private _savePortalToken(token: string): void {
		const path = this._getPortalTokenPath();
		// The keys are already pressed when the token is saved, so a failure here is logged and
		// doesn't fail the paste.
		try {
			mkdirSync(dirname(path), { recursive: true });
			replaceFile(path, token);
		} catch (error) {
			this.needs.log.warn("Failed to save portal-paste token", { error: errorMessage(error) }, "clipboard");
		}
	}
}
