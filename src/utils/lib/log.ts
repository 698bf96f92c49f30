/** What code of either side writes its log lines to: `debugLogger` in the main process, `logger` in a window. */
export interface Log {
	trace(message: string, meta?: unknown, scope?: string): void;
	debug(message: string, meta?: unknown, scope?: string): void;
	info(message: string, meta?: unknown, scope?: string): void;
	warn(message: string, meta?: unknown, scope?: string): void;
	error(message: string, meta?: unknown, scope?: string): void;
}
