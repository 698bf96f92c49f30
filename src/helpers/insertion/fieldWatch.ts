import { debugLogger } from "#helpers/app/debugLogger.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";

export interface WatcherProgram {
	command: string;
	args: readonly string[];
}

const ENCODED = "CHANGED_B64:";
const PLAIN = "CHANGED:";

/** One look after a text that was just pasted. All that belongs to it asks for its signal, and ends with it. */
export class FieldWatch {
	private readonly end = new AbortController();
	readonly signal = this.end.signal;
	private deadline: NodeJS.Timeout | undefined;

	constructor(
		readonly text: string,
		private readonly timeoutMs: number,
		private readonly onChange: (value: string) => void,
	) {}

	/** The time runs from the first call on. */
	startClock(): void {
		this.deadline ??= setTimeout(() => this.stop(), this.timeoutMs);
	}
	stop(): void {
		clearTimeout(this.deadline);
		this.end.abort();
	}
	/** The whole field, in which the text may be one line of many. */
	report(value: string): void {
		if (!this.signal.aborted) this.onChange(value);
	}

	/** A program of ours says what becomes of the field. Answers whether it could be started. */
	listenTo({ command, args }: WatcherProgram): Promise<boolean> {
		const child = startProcess(command, args, { stdio: "pipe", windowsHide: true });
		this.signal.addEventListener("abort", () => killProcess(child));
		child.stdin?.on("error", () => {}).end(`${this.text}\n`); // it may have ended already
		let rest = "";
		child.stdout?.setEncoding("utf8").on("data", (printed: string) => {
			const lines = (rest + printed).split("\n");
			rest = lines.pop() ?? ""; // half a value would look like a correction
			for (const line of lines) this._readLine(line.replace(/\r$/, ""));
		});
		child.stderr?.setEncoding("utf8").on("data", (text) => debugLogger.debug("The watcher", text, "edits"));
		return new Promise((resolve) => {
			child.once("spawn", () => resolve(true)).once("error", () => resolve(false));
		});
	}

	private _readLine(line: string): void {
		if (line.startsWith(ENCODED)) {
			const payload = line.slice(ENCODED.length);
			const bytes = Buffer.from(payload, "base64");
			if (bytes.toString("base64") === payload) this.report(bytes.toString());
		} else if (line.startsWith(PLAIN)) this.report(line.slice(PLAIN.length));
		else if (line === "NO_ELEMENT" || line === "NO_VALUE") this.stop();
	}
}
