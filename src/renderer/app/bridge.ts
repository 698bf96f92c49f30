import type { LogEntry } from "#utils/app/logLevel.ts";

export interface WindowBridge {
	getLogLevel(): Promise<string>;
	log(entry: LogEntry): Promise<unknown>;
}

/** The way to the main process. Empty where the page is opened in a plain browser, which is why members may be missing. */
export const bridge: Partial<WindowBridge> =
	(window as { appBridge?: Partial<WindowBridge> }).appBridge ?? {};
