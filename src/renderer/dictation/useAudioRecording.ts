import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { refreshPlatformCapabilities } from "#renderer/app/platform.ts";
import type { EngineState } from "#renderer/dictation/capture/audioManager.ts";
import { createDictation, type DictationActions, type Toasts } from "./dictationController.ts";

/** The window's one dictation, for the life of the overlay. `onToggle` has to stay the same function. */
export function useAudioRecording(
	toasts: Toasts,
	{ onToggle }: { onToggle: () => void },
): EngineState & DictationActions {
	const [dictation] = useState(() => createDictation(bridge, toasts));
	useEffect(() => {
		void refreshPlatformCapabilities();
		return dictation.connect(onToggle);
	}, [dictation, onToggle]);
	return { ...useStore(dictation.store), ...dictation };
}
