import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { findMissingModel } from "#renderer/dictation/startChecks.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { describeLocalSpeechFailure } from "#utils/speech/localSpeechFailures.ts";

const ENGINE_MISSING = "whisper-server binary not found";

/** What the chosen engine lacks to recognise speech on this computer, in words; null when nothing. */
export function useEngineFault(): string | null {
	const isWhisper = useSettingsStore(
		(settings) => settings.useLocalWhisper && settings.localTranscriptionProvider !== "nvidia",
	);
	const model = useSettingsStore(({ whisperModel }) => whisperModel);
	const [fault, setFault] = useState<string | null>(null);
	const isAsked = isWhisper && model !== "";

	useEffect(() => {
		if (!isAsked) return;
		let isCurrent = true;
		const look = async () => {
			const [missing, engine] = await Promise.all([
				findMissingModel(bridge),
				bridge.checkWhisperInstallation().catch(() => null),
			]);
			const isThere = engine?.installed !== false;
			const lack = isThere ? null : describeLocalSpeechFailure("whisper", ENGINE_MISSING);
			if (isCurrent) setFault(lack?.message ?? missing?.description ?? null);
		};
		void look();
		const lookAgain = () => void look(); // the user may come back from putting the file there
		addEventListener("focus", lookAgain);
		return () => {
			isCurrent = false;
			removeEventListener("focus", lookAgain);
		};
	}, [isAsked, model]);
	return isAsked ? fault : null;
}
