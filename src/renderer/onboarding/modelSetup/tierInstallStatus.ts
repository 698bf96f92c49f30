import { create } from "zustand";
import { logger } from "#renderer/app/logger.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { useLocalCatalogStore } from "#renderer/catalogue/catalogueStores.ts";
import { areRequiredModelsAssigned, setModelsIncompleteFlag } from "#renderer/catalogue/modelGate.ts";
import { applyPresetSettings, captureCurrentPreset } from "#renderer/catalogue/presetSettings.ts";
import { installTier } from "#renderer/catalogue/useTierInstall.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import { configsMatch, tierToPreset } from "#utils/catalogue/presets/modelPresets.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export interface TierInstallStatus {
	/** The last one whose install began. */
	tier: ResolvedModelTier | null;
	status: "idle" | "installing" | "done" | "failed";
	/** The engines are those of the set-up. */
	isInForce: boolean;
}
/** Of this window's install, which outlives the screen that began it. */
export const useTierInstallStatus = create<TierInstallStatus>()(() => ({
	tier: null,
	status: "idle",
	isInForce: false,
}));
export const isTierInstalling = (): boolean => useTierInstallStatus.getState().status === "installing";

/** Of the set-up that is being installed. It stays behind when the application ends before that does. */
const BEGUN = "tierBeingInstalled";
/** An application that quits gives up its downloads first. Whoever has stopped one is still here after that. */
const PARTING_MS = 5000;
let latest = 0;

/** Somebody who has chosen other engines by its end keeps them, and finds the models installed. */
export async function runTierInstall(tier: ResolvedModelTier, install: typeof installTier): Promise<void> {
	const run = ++latest;
	const preset = tierToPreset(tier);
	let before = captureCurrentPreset();
	const isUntouched = () => configsMatch(before, captureCurrentPreset());
	/** Whoever has no working pair yet dictates with the first half while the second comes. */
	const beginWithSpeech = () => {
		if (areRequiredModelsAssigned() || !isUntouched()) return;
		assignSpeech(preset.stt);
		before = captureCurrentPreset();
	};
	localStorage.setItem(BEGUN, tier.id);
	useTierInstallStatus.setState({ tier, status: "installing", isInForce: false });
	const isInstalled = await install(tier, beginWithSpeech).catch((error: unknown) => {
		logger.warn("Installing a set-up failed", { tier: tier.id, error: errorMessage(error) }, "models");
		return false;
	});
	if (run !== latest) return;
	const forget = () => run === latest && localStorage.removeItem(BEGUN);
	if (isInstalled) forget();
	else setTimeout(forget, PARTING_MS);
	const isInForce = isInstalled && isUntouched();
	if (isInForce) {
		applyPresetSettings(preset);
		setModelsIncompleteFlag(false);
	}
	useTierInstallStatus.setState({ status: isInstalled ? "done" : "failed", isInForce });
}

/** What was being installed when the application ended goes on. */
export function takeUpTierInstall(): void {
	const begun = localStorage.getItem(BEGUN);
	const tier = useLocalCatalogStore.getState().tiers.find(({ id }) => id === begun);
	if (tier && !isTierInstalling()) void runTierInstall(tier, installTier);
}
