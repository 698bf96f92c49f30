import { readLines } from "#helpers/app/processes/helperPrograms.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";

export type ListenerEnd = { error: Error } | { code: number | null; signal: NodeJS.Signals | null };
interface ListenerHandlers {
	/** Whole lines, trimmed, however the program's output arrives. */
	line(text: string): void;
	complaint(text: string): void;
	/** After its last line. */
	end(how: ListenerEnd): void;
}
export interface ListenerProcess {
	/** Nothing is heard of it afterwards, so that its end can't be taken for that of its successor. */
	stop(): void;
}

export function startListenerProcess(
	path: string,
	args: readonly string[],
	on: ListenerHandlers,
): ListenerProcess {
	const child = startProcess(path, args, { stdio: ["ignore", "pipe", "pipe"], windowsHide: true });
	let isOver = false;
	const read = (stream: NodeJS.ReadableStream | null, tell: (text: string) => void) =>
		readLines(stream, (text) => {
			if (!isOver) tell(text);
		});
	const end = (how: ListenerEnd) => {
		if (isOver) return;
		isOver = true;
		on.end(how);
	};
	read(child.stdout, on.line);
	read(child.stderr, on.complaint);
	child.on("error", (error) => end({ error }));
	child.on("close", (code, signal) => end({ code, signal }));
	return {
		stop: () => {
			isOver = true;
			killProcess(child);
		},
	};
}
