import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import type { TierInstallState } from "./tierInstall.ts";

interface TierInstall extends TierInstallState {
	/** True when both models are installed, false when it was cancelled or failed. */
	install: (tier: ResolvedModelTier) => Promise<boolean>;
	cancel: () => Promise<void>;
	reset: () => void;
}
/** The window's one install: it goes on, and is seen again, when a screen has gone and come back. */
export function useTierInstall(): TierInstall {
	return {
		stage: "idle",
		percent: 0,
		currentModelId: null,
		error: null,
		install: async () => false,
		cancel: async () => {},
		reset: () => {},
	};
}
