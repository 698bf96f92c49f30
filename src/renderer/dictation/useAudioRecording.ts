import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { refreshPlatformCapabilities } from "#renderer/app/platform.ts";
import type { EngineState } from "#renderer/dictation/capture/audioManager.ts";
import { createDictation, type DictationActions } from "./dictationController.ts";
import type { ShowToast } from "./dictationNotices.tsx";

/** The window's one dictation, for the life of the overlay. `onToggle` has to stay the same function. */
export function useAudioRecording(
	toast: ShowToast,
	{ onToggle }: { onToggle: () => void },
): EngineState & DictationActions {
	const [dictation] = useState(() => createDictation(bridge, toast));
	useEffect(() => {
		void refreshPlatformCapabilities();
		return dictation.connect(onToggle);
	}, [dictation, onToggle]);
	return { ...useStore(dictation.store), ...dictation };
}
