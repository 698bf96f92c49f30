import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { describeReadiness, type ReadinessWords } from "#utils/speech/speechReadiness.ts";

/** What the chosen engine on this computer still waits for, in words; null when for nothing. */
export function useSpeechReadiness(): ReadinessWords | null {
	const isLocal = useSettingsStore(({ useLocalWhisper }) => useLocalWhisper);
	const model = useSettingsStore(({ localTranscriptionProvider, parakeetModel, whisperModel }) =>
		localTranscriptionProvider === "nvidia" ? parakeetModel : whisperModel,
	);
	return useReadiness("speech", isLocal ? model : "");
}

/** The same of the language model that tidies up, or else of the one for everything. */
export function useLanguageReadiness(): ReadinessWords | null {
	const model = useSettingsStore((settings) => {
		const { cleanupProvider, cleanupModel, textAgentProvider, textAgentModel } = settings;
		return (cleanupProvider === "local" && cleanupModel) || (textAgentProvider === "local" && textAgentModel);
	});
	return useReadiness("language", model || "");
}

function useReadiness(of: "speech" | "language", model: string): ReadinessWords | null {
	const { t } = useTranslation();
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
		const stop = follow(setReadiness);
		addEventListener("focus", look); // the user may come back from putting a file there
		return () => {
			stop();
			removeEventListener("focus", look);
		};
	}, [of, isAsked, model]);
	return isAsked ? describeReadiness(readiness, t, of) : null;
}
