/*
 * Turns the current settings into what the interface needs to say about an upload: its route, the
 * provider, a label and whether work could start. The store selector reduces the settings to a few
 * plain values. For the two local engines readiness then comes from a look at the models on disk,
 * for the others from the access found in the settings.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { logger } from "#renderer/app/logger.ts";
import { readModels } from "#renderer/catalogue/useInstalledModels.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { UploadRoute } from "#utils/activity/uploadRules.ts";
import { providerKeySetting } from "#utils/onboarding/engineForm.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

export interface UploadEngine {
	route: UploadRoute;
	/** As its label names it, for what is being said of the work. */
	provider: string;
	/** "Whisper · turbo". */
	label: string;
	/** Null until that is known. */
	isReady: boolean | null;
}

/** Who would recognise a file now. */
export function useUploadEngine(): UploadEngine {
	const { t } = useTranslation();
	// describeChoice builds a new object at each call. The shallow comparison looks at its fields
	// instead, so a change to an unrelated setting causes no render.
	const choice = useSettingsStore(useShallow(describeChoice));
	const { engine, provider, model, hasAccess } = choice;
	const isLocal = engine === "whisper" || engine === "parakeet";
	const hasModel = useHasModel(isLocal ? engine : null);
	const names = {
		whisper: "Whisper",
		parakeet: "Parakeet",
		account: t("notes.upload.orvasiCloud"),
		ownKey: provider === "custom" ? t("notes.upload.custom") : capitalize(provider),
	};
	// An account keeps its own route name. Otherwise provider "custom" gives "ownServer", and a
	// provider such as "openai" gives "ownKey". An empty model is filtered out of the label, so no
	// separator is left hanging.
	return {
		route: isLocal ? "local" : engine === "account" ? engine : choice.isServer ? "ownServer" : "ownKey",
		provider,
		label: [names[engine], model].filter(Boolean).join(" · "),
		isReady: isLocal ? hasModel : hasAccess,
	};
}

const capitalize = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);

function describeChoice(settings: SettingsValues) {
	const { route: engine, provider, model, address } = whoHears(settings);
	const key = providerKeySetting(provider);
	const isServer = provider === "custom";
	const usual = { whisper: "base", parakeet: "default", account: "", ownKey: "" };
	// A custom server counts as accessible once it has an address, even without a key. Other
	// providers need a key setting that exists and isn't empty.
	return {
		engine,
		provider,
		isServer,
		model: model || usual[engine],
		hasAccess: engine === "account" || (isServer ? address !== "" : key !== null && settings[key] !== ""),
	};
}

/** Whether any model of a local engine is on the disk. */
function useHasModel(engine: "whisper" | "parakeet" | null): boolean | null {
	// The answer is stored with its engine: after a switch from whisper to parakeet, the old
	// answer no longer matches and reads as null until the new one arrives.
	const [found, setFound] = useState<{ engine: typeof engine; hasModel: boolean } | null>(null);
	useEffect(() => {
		if (!engine) return;
		let isGone = false;
		void readModels(engine)
			.then((models) => models.some(({ isDownloaded }) => isDownloaded))
			.catch((error: unknown) => {
				logger.warn("The speech models can't be listed", error);
				// A failed listing counts as no model, so readiness doesn't stay unknown.
				return false;
			})
			.then((hasModel) => {
				if (!isGone) setFound({ engine, hasModel });
			});
		return () => {
			isGone = true;
		};
	}, [engine]);
	return found?.engine === engine ? found.hasModel : null;
}
