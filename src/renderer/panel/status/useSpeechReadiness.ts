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
	const { t } = useTranslation();
	const isLocal = useSettingsStore(({ useLocalWhisper }) => useLocalWhisper);
	const model = useSettingsStore(({ localTranscriptionProvider, parakeetModel, whisperModel }) =>
		localTranscriptionProvider === "nvidia" ? parakeetModel : whisperModel,
	);
	const [readiness, setReadiness] = useState<SpeechReadiness>({ state: "ready" });
	const isAsked = isLocal && model !== "";

	useEffect(() => {
		if (!isAsked) return;
		const look = () =>
			inBackground(logger, "Looking whether speech is ready", async () =>
				setReadiness(await bridge.getSpeechReadiness()),
			);
		look();
		const stop = bridge.onSpeechReadinessChanged(setReadiness);
		addEventListener("focus", look); // the user may come back from putting a file there
		return () => {
			stop();
			removeEventListener("focus", look);
		};
	}, [isAsked, model]);
	return isAsked ? describeReadiness(readiness, t) : null;
}
