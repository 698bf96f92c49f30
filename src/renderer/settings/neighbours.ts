export type TargetSource = "explicit" | "browse" | "remote";

/**
 * What other subjects do when settings change. Each enters itself here when its module loads, so that the settings
 * know none of them and every window runs only what it has.
 */
interface Neighbours {
	accountBackup: {
		startAutoSync(): void;
		stopAutoSync(): void;
		/** False until this session's first pull has answered: a new machine's defaults must not replace the account's settings. */
		canPush(): boolean;
		debouncedPush(settings: Record<string, unknown>): void;
	};
	dictationNotes: {
		/** The open note, if it can receive dictation. */
		openNoteId(): number | null;
		followTarget(target: number | null, previous: number | null, source: TargetSource): void;
	};
	reasoning: { clearApiKeyCache(provider: string): void };
}
export const neighbours: Partial<Neighbours> = {};

const startSteps: { label: string; run: () => unknown }[] = [];
/** Runs once this window's settings are in line with the main process. */
export const onSettingsReady = (label: string, run: () => unknown): void =>
	void startSteps.push({ label, run });
export const settingsReadySteps = (): readonly { label: string; run: () => unknown }[] => startSteps;
