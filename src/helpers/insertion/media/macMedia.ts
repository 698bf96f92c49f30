/*
 * Holds and releases playback on macOS through a helper program, and presses a media key by
 * AppleScript where the helper is missing or fails. A flag remembers a pause that worked, so that
 * resume acts only after one, and once.
 */
import { PasteHelper } from "#helpers/insertion/paste/pasteHelper.ts";
import type { ToolResult } from "#shell/processes/runTool.ts";
import { type MediaNeeds, type SystemMedia, succeeds } from "./systemMedia.ts";

const LIMIT_MS = 3000;
const PRESS_KEY = 'tell application "System Events" to key code 100';

/** Our own program knows whether anything plays. The key that stands in for it only turns things round. */
export class MacMedia implements SystemMedia {
	private isHeld = false;
	private readonly remote: PasteHelper;

	constructor(private readonly needs: MediaNeeds) {
		this.remote = new PasteHelper(["macos-media-remote"], needs.folders);
	}

	async pause(): Promise<boolean> {
		this.isHeld = false;
		const answer = await this._ask("--pause");
		// Without this way out the key would start what was silent. A helper that is missing or
		// can't be run gives null, passes this line and leads to the key.
		if (answer?.code !== 0 && answer?.stdout.trim() === "NOT_PLAYING") return false;
		this.isHeld = answer?.code === 0 || (await this.toggle());
		return this.isHeld;
	}
	async resume(): Promise<boolean> {
		if (!this.isHeld) return false;
		this.isHeld = false;
		return (await this._ask("--play"))?.code === 0 || this.toggle();
	}
	toggle(): Promise<boolean> {
		return succeeds(this.needs.run, "osascript", ["-e", PRESS_KEY], LIMIT_MS);
	}

	private async _ask(argument: "--pause" | "--play"): Promise<ToolResult | null> {
		const program = this.remote.find();
		if (!program) return null;
		return this.needs.run(program, [argument], { timeoutMs: LIMIT_MS }).catch(() => null);
	}
}
