/*
 * Picks the media control for the platform and passes pause, resume and toggle on to it, one at a
 * time. Each action is chained to the promise of the one before, and a failure is logged and
 * turned into false, so callers needn't catch anything.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import { runTool } from "#shell/processes/runTool.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { LinuxMedia } from "./linuxMedia.ts";
import { MacMedia } from "./macMedia.ts";
import type { MediaNeeds, SystemMedia } from "./systemMedia.ts";
import { WindowsMedia } from "./windowsMedia.ts";

const SYSTEMS: Partial<Record<string, new (needs: MediaNeeds) => SystemMedia>> = {
	linux: LinuxMedia,
	darwin: MacMedia,
	win32: WindowsMedia,
};

/** Keeps other applications quiet while the user dictates. */
export class MediaPlayer {
	private readonly system: SystemMedia | null;
	/** One after another: a resume must know what the pause before it has held. */
	private last: Promise<unknown> = Promise.resolve();
	private readonly log: Log;

	constructor(
		folders: AppFolders,
		{ platform = process.platform as string, run = runTool, log = debugLogger as Log } = {},
	) {
		// A platform without an entry gets null. Its actions still go through the queue, and give
		// false.
		const System = SYSTEMS[platform];
		this.system = System ? new System({ folders, run, log }) : null;
		this.log = log;
	}

	pauseMedia(): Promise<boolean> {
		return this._next("pause");
	}
	resumeMedia(): Promise<boolean> {
		return this._next("resume");
	}
	toggleMedia(): Promise<boolean> {
		return this._next("toggle");
	}

	private _next(action: keyof SystemMedia): Promise<boolean> {
		const done = this.last
			.then(() => this.system?.[action]() ?? false)
			.catch((error: unknown) => {
				this.log.warn(`Media ${action} failed`, errorMessage(error), "media");
				return false;
			});
		// The stored promise has its error caught already, so an action that failed doesn't keep
		// the next one from running.
		this.last = done;
		return done;
	}
}
