import { type Stats, statSync } from "node:fs";
import type { RunTool } from "#shell/processes/runTool.ts";
import type { Log } from "#utils/lib/log.ts";
import type { Commands } from "./commands.ts";

interface YdotoolNeeds {
	env: NodeJS.ProcessEnv;
	run: RunTool;
	commands: Commands;
	log: Log;
}

/** `ydotool` hands its keystrokes to a daemon; whoever owns that daemon's socket receives them. */
export class Ydotool {
	private legacy: boolean | null = null;

	constructor(private readonly needs: YdotoolNeeds) {}

	/** The environment in which `ydotool` reaches a daemon that we may trust, or null while none runs. */
	async findDaemon(): Promise<NodeJS.ProcessEnv | null> {
		const { env, run, commands } = this.needs;
		if (!commands.commandExists("ydotool")) return null;
		const { YDOTOOL_SOCKET: chosen, ...others } = env;
		const candidates = [chosen, `/run/user/${process.getuid?.()}/.ydotool_socket`];
		const socket = candidates.find((path) => path && this._isUsableYdotoolSocket(path));
		if (socket) return { ...others, YDOTOOL_SOCKET: socket };
		const isRunning = run("pidof", ["ydotoold"], { timeoutMs: 1000 }).then(
			({ code }) => code === 0,
			() => false,
		);
		return (await isRunning) ? others : null;
	}

	/** Version 0.1 wants names of keys, later ones their numbers. Only the help of these speaks of bakers. */
	async isLegacy(): Promise<boolean> {
		const { run, log } = this.needs;
		if (this.legacy === null) {
			const asking = run("ydotool", ["help"], { timeoutMs: 2000 });
			this.legacy = await asking.then(
				({ stdout, stderr }) => !`${stdout}${stderr}`.includes("bakers"),
				() => false,
			);
			log.debug("ydotool version detection", { isLegacy: this.legacy }, "clipboard");
		}
		return this.legacy;
	}

	private _isUsableYdotoolSocket(path: string): boolean {
		const found = statOrNull(path);
		if (!found?.isSocket()) return false;
		const ownId = process.getuid?.();
		if (found.uid === ownId) return true;
		const meta = { path, owner: found.uid, ownId };
		this.needs.log.warn("Ignoring ydotool socket owned by another user", meta, "clipboard");
		return false;
	}
}

/** Null also for a place that only another user may look into. */
function statOrNull(path: string): Stats | null {
	try {
		return statSync(path);
	} catch {
		return null;
	}
}
