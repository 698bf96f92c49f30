import { type RunTool, readTool } from "#shell/processes/runTool.ts";
import type { FieldWatch } from "./fieldWatch.ts";
import type { Wait } from "./paste/pastePlatform.ts";

const LIMIT_MS = 3000;
const POLL_MS = 500;
const FIRST_READ_MS = 500;
const FIRST_READS = 4;
const FIRST_READ_PAUSE_MS = 300;

const inProgram = (pid: number, ...lines: string[]) =>
	[
		'tell application "System Events"',
		`set target to first application process whose unix id is ${pid}`,
		...lines,
		"end tell",
	].join("\n");
const enableScript = (pid: number) =>
	inProgram(pid, "try", 'set value of attribute "AXEnhancedUserInterface" of target to true', "end try");
const readScript = (pid: number) =>
	inProgram(
		pid,
		'set field to value of attribute "AXFocusedUIElement" of target',
		'if field is missing value then return ""',
		"try",
		'set content to value of attribute "AXValue" of field',
		'if content is not missing value and content is not "" then return content as text',
		"end try",
		"try",
		'if value of attribute "AXNumberOfCharacters" of field > 0 then return value of attribute "AXSelectedText" of field as text',
		"end try",
		'return ""',
	);

/** The field that has the focus in a program of macOS, as far as AppleScript reaches. */
export class MacField {
	constructor(
		private readonly pid: number,
		private readonly run: RunTool,
		private readonly wait: Wait,
	) {}

	/** Programs that are made like browsers describe their fields only then. Some can't be told to, and do all the same. */
	async prepare({ signal }: FieldWatch): Promise<void> {
		await this._ask(enableScript(this.pid));
		await this._pause(FIRST_READ_MS, signal);
	}

	/** Reads the field again and again. The first values may be empty while the program gets ready. */
	async poll(watch: FieldWatch): Promise<void> {
		const { signal } = watch;
		let last = await this._read();
		for (let reads = 1; last === "" && reads < FIRST_READS; reads++) {
			await this._pause(FIRST_READ_PAUSE_MS, signal);
			last = await this._read();
		}
		if (!last) return watch.stop();
		signal.throwIfAborted();
		watch.startClock();
		for (;;) {
			await this._pause(POLL_MS, signal);
			const value = await this._read();
			if (value === null) return watch.stop();
			if (value !== last) watch.report(value);
			last = value;
		}
	}

	private async _pause(milliseconds: number, signal: AbortSignal): Promise<void> {
		await this.wait(milliseconds);
		signal.throwIfAborted();
	}
	private async _read(): Promise<string | null> {
		return (await this._ask(readScript(this.pid)))?.replace(/\n$/, "") ?? null;
	}
	private _ask(script: string): Promise<string | null> {
		return readTool(this.run, "osascript", ["-e", script], { timeoutMs: LIMIT_MS }).catch(() => null);
	}
}
