import { logger } from "#renderer/app/logger.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * What other subjects do when settings change. `start/connect.ts` enters them, so that the settings know none of them.
 */
export interface Neighbours {
	accountBackup: {
		startAutoSync(): void;
		stopAutoSync(): void;
		/** One of the settings that follow the account has changed. */
		debouncedPush(): void;
	};
	/** Of the control panel: no other window has an open note. */
	dictationNotes: {
		openNoteId(): number | null;
		/** Somebody has chosen another target. */
		followTarget(target: number | null, previous: number | null): void;
	};
	reasoning: { clearApiKeyCache(provider: string): void };
}
export const neighbours: Partial<Neighbours> = {};

const waiting: (() => void)[] = [];
let isReady = false;
/** Runs once this window's settings are in line with the main process: at once, if they are already. */
export function onSettingsReady(label: string, work: () => unknown): void {
	const run = () => inBackground(logger, label, work);
	if (isReady) run();
	else waiting.push(run);
}
export function settingsAreReady(): void {
	isReady = true;
	for (const run of waiting.splice(0)) run();
}
