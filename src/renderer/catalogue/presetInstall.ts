import { create } from "zustand";
import { logger } from "#renderer/app/logger.ts";
import {
	configsMatch,
	hearerOf,
	type ModelPreset,
	type ModelPresetConfig,
} from "#utils/catalogue/presets/modelPresets.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { assignSpeech } from "./assignSpeech.ts";
import { useLocalCatalogStore } from "./catalogueStores.ts";
import { findOpenRole } from "./chooseEngines.ts";
import { areRequiredModelsAssigned, setModelsIncompleteFlag } from "./modelGate.ts";
import { modelRegistry } from "./modelRegistry.ts";
import { applyPresetSettings, captureCurrentPreset, choiceOf, listPresets } from "./presetSettings.ts";
import type { InstallStep } from "./tierInstall.ts";
import { installModels, isInstallCancelled, leaveModels } from "./useTierInstall.ts";

interface PresetInstall {
	/** The last one whose install began. */
	preset: ModelPreset | null;
	status: "idle" | "installing" | "done" | "failed";
	/** The engines are those of the preset. */
	isInForce: boolean;
}
/** Of this window's install, which outlives the screen that began it. */
export const usePresetInstall = create<PresetInstall>()(() => ({
	preset: null,
	status: "idle",
	isInForce: false,
}));
export const isPresetInstalling = (): boolean => usePresetInstall.getState().status === "installing";

/** The preset that is to be in force once its models are here. It stays behind when the application ends before. */
const WANTED = "presetBeingInstalled";
/** The engines that it is to replace. */
const REPLACED = "enginesBeforePreset";
/** Held by every window that installs one, until no other would go on with it, and given back when it goes, however it does. */
const LOCK = "preset-install";
/** An application that quits gives up its downloads first. Whoever has stopped one is still here after that. */
const PARTING_MS = 5000;
let latest = 0;

/** Somebody who has chosen other engines by its end keeps them, and finds the models installed. */
export function installPreset(preset: ModelPreset, install = installModels): Promise<void> {
	const ended = run(preset, install);
	void navigator.locks?.request(LOCK, { mode: "shared" }, async () => {
		await ended;
		await new Promise((resolve) => setTimeout(resolve, PARTING_MS));
	});
	return ended;
}
async function run(preset: ModelPreset, install: typeof installModels): Promise<void> {
	const turn = ++latest;
	noteEngines();
	const isUntouched = () => findWantedPreset() === preset.id && areEnginesUntouched();
	/** Whoever has no working pair yet dictates with the first half while the second comes. */
	const beginWithSpeech = () => {
		const speech = hearerOf(preset.stt);
		if (!areRequiredModelsAssigned() && isUntouched() && !findOpenRole({ speech }))
			chooseUntilPreset(() => assignSpeech(speech));
	};
	localStorage.setItem(WANTED, preset.id);
	usePresetInstall.setState({ preset, status: "installing", isInForce: false });
	const isInstalled = await install(stepsOf(preset), beginWithSpeech).catch((error: unknown) => {
		logger.warn("Installing a preset failed", { preset: preset.id, error: errorMessage(error) }, "models");
		return false;
	});
	if (turn !== latest) return;
	const isThere = configsMatch(preset, captureCurrentPreset()); // another window has asked for the same
	const isInForce = isInstalled && (isThere || isUntouched()) && !findOpenRole(choiceOf(preset));
	const forget = () => turn === latest && findWantedPreset() === preset.id && forgetWantedPreset();
	if (isInstalled) forget();
	else setTimeout(forget, PARTING_MS);
	if (isInForce) {
		applyPresetSettings(preset);
		setModelsIncompleteFlag(false);
	}
	const ending = isInstallCancelled() ? "idle" : "failed";
	usePresetInstall.setState({ status: isInstalled ? "done" : ending, isInForce });
}

const noteEngines = (): void => localStorage.setItem(REPLACED, JSON.stringify(captureCurrentPreset()));
/** Nobody has chosen others since a preset was asked for. */
function areEnginesUntouched(): boolean {
	const replaced = JSON.parse(localStorage.getItem(REPLACED) ?? "null") as ModelPresetConfig | null;
	return !replaced || configsMatch(replaced, captureCurrentPreset());
}
/** The one that is on its way. */
export const findWantedPreset = (): string | null => localStorage.getItem(WANTED);
/** What is only chosen until then takes nothing from it. */
export function chooseUntilPreset(choose: () => void): void {
	const isComing = findWantedPreset() !== null && areEnginesUntouched();
	choose();
	if (isComing) noteEngines();
}
/** For whoever chooses something else, even if it is what they have. */
export const forgetWantedPreset = (): void => localStorage.removeItem(WANTED);
/** The same, where nobody wants its models any more either. */
export function turnAwayFromPreset(): void {
	forgetWantedPreset();
	leaveModels();
	usePresetInstall.setState({ preset: null });
}
const findComingPreset = (): ModelPreset | undefined => {
	const wanted = findWantedPreset();
	return listPresets(useLocalCatalogStore.getState().tiers).find(({ id }) => id === wanted);
};
/** For whoever deletes a model: without it the preset would come into force and work with nothing. */
export function forgetPresetWith(model: string): void {
	const preset = findComingPreset();
	if (preset && stepsOf(preset).some(({ modelId }) => modelId === model)) forgetWantedPreset();
}

/** The speech model comes first: it is smaller, and with it one can dictate. */
function stepsOf({ stt, llm }: ModelPreset): InstallStep[] {
	const steps: InstallStep[] = [];
	if (stt.route === "onDevice") {
		const type = stt.localProvider === "nvidia" ? "parakeet" : "whisper";
		const models = type === "whisper" ? modelRegistry.getWhisperModels() : modelRegistry.getParakeetModels();
		const sizeBytes = (models[stt.localModel]?.sizeMb ?? 0) * 1_000_000;
		steps.push({ stage: "speech", type, modelId: stt.localModel, sizeBytes });
	}
	if (llm.route === "onDevice") {
		const sizeBytes = modelRegistry.getLocalModel(llm.model)?.sizeBytes ?? 0;
		steps.push({ stage: "text", type: "llm", modelId: llm.model, sizeBytes });
	}
	return steps;
}

/** What was being installed when the application ended goes on, unless another window is at it or other engines were chosen. */
export const takeUpPresetInstall = (): void =>
	inBackground(logger, "Going on with a preset", async () => {
		const preset = findComingPreset();
		if (!preset) return;
		if (!areEnginesUntouched()) return forgetWantedPreset();
		const { held = [] } = await navigator.locks.query();
		if (!held.some(({ name }) => name === LOCK) && !isPresetInstalling()) await installPreset(preset);
	});
