import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { logger } from "#renderer/app/logger.ts";
import { readModels } from "#renderer/catalogue/useInstalledModels.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { UploadRoute } from "#utils/activity/uploadRules.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { chooseRoute } from "#utils/dictation/chooseRoute.ts";
import { providerKeySetting } from "#utils/onboarding/engineForm.ts";
import { speechProvider } from "#utils/speech/speechTarget.ts";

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
	return {
		route: isLocal ? "local" : engine === "account" ? engine : choice.isOwnServer ? "ownServer" : "ownKey",
		provider,
		label: [names[engine], model].filter(Boolean).join(" · "),
		isReady: isLocal ? hasModel : hasAccess,
	};
}

const capitalize = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);

function describeChoice(settings: SettingsValues) {
	const engine = chooseRoute(settings);
	const provider = speechProvider(settings);
	const isOwnServer = provider === "custom" || provider === "lan";
	const key = providerKeySetting(provider);
	const models = {
		whisper: settings.whisperModel || "base",
		parakeet: settings.parakeetModel || "default",
		account: "",
		ownKey: settings.cloudTranscriptionModel,
	};
	const hasAddress = provider === "lan" || hasOwnAddress(settings.cloudTranscriptionBaseUrl);
	return {
		engine,
		provider,
		isOwnServer,
		model: models[engine],
		hasAccess: engine === "account" || (isOwnServer ? hasAddress : key !== null && settings[key] !== ""),
	};
}

/** Whether any model of a local engine is on the disk. */
function useHasModel(engine: "whisper" | "parakeet" | null): boolean | null {
	const [found, setFound] = useState<{ engine: typeof engine; hasModel: boolean } | null>(null);
	useEffect(() => {
		if (!engine) return;
		let isGone = false;
		void readModels(engine)
			.then((models) => models.some(({ isDownloaded }) => isDownloaded))
			.catch((error: unknown) => {
				logger.warn("The speech models can't be listed", error);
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
