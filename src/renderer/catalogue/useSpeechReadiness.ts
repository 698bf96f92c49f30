/*
 * Tells in words what a speech or language model on this computer still waits for. Both public
 * hooks reduce the settings to a model name, empty for any provider but the local one, and share
 * one hook that asks through the bridge and then listens for changes. While a preset is being
 * installed, the progress of its download takes the place of a missing model.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { useDownloadJobs } from "#renderer/catalogue/useDownloadJobs.ts";
import { useTierInstall } from "#renderer/catalogue/useTierInstall.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { isTextAgentAssigned } from "#utils/catalogue/isTextAgentAssigned.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { describeReadiness, type ReadinessWords } from "#utils/speech/speechReadiness.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

/** What the chosen engine on this computer still waits for, in words; null when for nothing. */
export function useSpeechReadiness(): ReadinessWords | null {
	const { provider, model } = useSettingsStore(useShallow(whoHears));
	return useReadiness("speech", provider === "local" ? model : "");
}

/** The same of the language model. */
export function useLanguageReadiness(): ReadinessWords | null {
	const { provider, model } = useSettingsStore(useShallow(selectTextReader));
	return useReadiness("text", provider === "local" ? model : "");
}

function useReadiness(of: EngineRole, model: string): ReadinessWords | null {
	const { t } = useTranslation();
	const coming = useComing(of);
	// For speech this stays false, so a speech model on its way is shown only where a local one is
	// chosen and reported missing.
	const isNoneChosen = useSettingsStore((settings) => of === "text" && !isTextAgentAssigned(settings));
	// Until the first answer comes, nothing is claimed to be missing.
	const [readiness, setReadiness] = useState<SpeechReadiness>({ state: "ready" });
	const isAsked = model !== "";

	useEffect(() => {
		if (!isAsked) return;
		const isSpeech = of === "speech";
		const look = () =>
			inBackground(logger, `Looking whether ${of} is ready`, async () =>
				setReadiness(await (isSpeech ? bridge.getSpeechReadiness() : bridge.getLanguageReadiness())),
			);
		look();
		const follow = isSpeech ? bridge.onSpeechReadinessChanged : bridge.onLanguageReadinessChanged;
		// The listener stores what it is handed, without asking again.
		const stop = follow(setReadiness);
		addEventListener("focus", look); // the user may come back from putting a file there
		return () => {
			stop();
			removeEventListener("focus", look);
		};
	}, [of, isAsked, model]);
	// With a local model the last answer decides, without one only the lack of any choice. So
	// somebody who reads through a service gets null while a preset downloads, not a progress they
	// don't wait for.
	const isModelMissing = isAsked ? readiness.state === "missing" && readiness.what === "model" : isNoneChosen;
	if (coming && isModelMissing) return describeReadiness(coming, t, of);
	return isAsked ? describeReadiness(readiness, t, of) : null;
}

/** The model of a preset that is being installed, which the settings name only once it is here. */
function useComing(of: EngineRole): SpeechReadiness | null {
	const isInstalling = usePresetInstall(({ status }) => status === "installing");
	const { stage, currentModelId } = useTierInstall();
	// The job may not be listed yet, or no longer; then both numbers below are 0.
	const job = useDownloadJobs().find(({ modelId }) => modelId === currentModelId);
	if (!isInstalling || stage !== of) return null;
	return { state: "fetching", received: job?.receivedBytes ?? 0, total: job?.totalBytes ?? 0 };
}
