import { selectTextReader } from "#renderer/settings/selectors.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { configsMatch } from "#utils/catalogue/presets/modelPresets.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { chooseUntilPreset, findWantedPreset, forgetPresetWith, usePresetInstall } from "./presetInstall.ts";
import { captureCurrentPreset } from "./presetSettings.ts";

const inForce = (of: EngineRole) => {
	const settings = getSettings();
	return of === "speech" ? whoHears(settings) : selectTextReader(settings);
};

/** Of each engine, the model that was asked for last, and what was in force then. */
const wanted: Partial<Record<EngineRole, { model: string; before: string }>> = {};
const isStillWanted = (of: EngineRole) => wanted[of]?.before === JSON.stringify(inForce(of));
/** A preset that was on its way is there, and nothing else was chosen since. */
function hasCome(id: string | null): boolean {
	const { preset, isInForce } = usePresetInstall.getState();
	return isInForce && preset?.id === id && configsMatch(preset, captureCurrentPreset());
}
/** For a model that is on its way: it is chosen when it arrives, unless something else was chosen or asked for since. */
export function whenStillWanted(of: EngineRole, model: string, choose: (id: string) => void) {
	wanted[of] = { model, before: JSON.stringify(inForce(of)) };
	const preset = findWantedPreset();
	return () => {
		if (wanted[of]?.model !== model || !(isStillWanted(of) || hasCome(preset))) return;
		if (findWantedPreset() === preset) choose(model);
		else chooseUntilPreset(() => choose(model)); // it was asked for later
	};
}
/** What is chosen until then takes nothing from it. */
function chooseMeanwhile(of: EngineRole, choose: () => void) {
	const asked = isStillWanted(of) ? wanted[of] : undefined;
	chooseUntilPreset(choose);
	if (asked) asked.before = JSON.stringify(inForce(of));
}

/** Whoever deletes the model in force goes on with another one that is here: with the last of these. */
export function goOnWithAnother(
	of: EngineRole,
	deleted: string,
	models: readonly { id: string; isDownloaded?: boolean }[],
	choose: (id: string) => void,
): void {
	forgetPresetWith(deleted);
	const another = models.findLast(({ id, isDownloaded }) => isDownloaded && id !== deleted);
	if (another && inForce(of).model === deleted) chooseMeanwhile(of, () => choose(another.id));
}
