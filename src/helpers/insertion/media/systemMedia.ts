import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import type { RunTool } from "#shell/processes/runTool.ts";
import type { Log } from "#utils/lib/log.ts";

/** The music and films of other applications, as far as a system lets them be held. Each answers whether it did so. */
export interface SystemMedia {
	/** Forgets what an earlier pause has held. */
	pause(): Promise<boolean>;
	/** Only what the last pause has held, and once. */
	resume(): Promise<boolean>;
	toggle(): Promise<boolean>;
}
export interface MediaNeeds {
	folders: AppFolders;
	run: RunTool;
	log: Log;
}

/** Whether a program did what it was asked to, within its time. */
export const succeeds = (
	run: RunTool,
	program: string,
	args: readonly string[],
	timeoutMs: number,
): Promise<boolean> =>
	run(program, args, { timeoutMs }).then(
		({ code }) => code === 0,
		() => false,
	);
