import { join } from "node:path";
import { WorkerThread } from "#helpers/app/processes/workerThread.ts";
import type { ShellApp } from "#types/shell.ts";
import { MarkdownMirror } from "./markdownMirror.ts";

export interface MirrorQuestion<O extends keyof MarkdownMirror = keyof MarkdownMirror> {
	/** Null: the question has its own. */
	base: string | null;
	operation: O;
	args: Parameters<MarkdownMirror[O]>;
}
/** Each question says the folder, so that a thread that begins anew knows it. */
export type AskMirror = (question: MirrorQuestion) => unknown;

export function mirrorHere(): AskMirror {
	const mirror = new MarkdownMirror();
	return ({ base, operation, args }) => {
		if (base !== null && mirror.getBasePath() !== base) mirror.init(base);
		return (mirror[operation] as (...args: unknown[]) => unknown)(...args);
	};
}

/** The user's folder may lie on a network disk that answers late or never: nobody else may wait for it. */
export class MirrorThread extends WorkerThread {
	constructor({ appPath }: Pick<ShellApp, "appPath">) {
		super(join(appPath, "dist", "main", "mirrorWorker.js"), "Writing note files");
	}
}
