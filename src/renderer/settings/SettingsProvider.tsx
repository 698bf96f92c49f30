import { createContext, type ReactNode, useContext, useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { initializeSettings } from "./initializeSettings.ts";
import { keepMainInformed } from "./mainPreferences.ts";
import type { SettingsState } from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";
import { keep } from "./sync.ts";

const SettingsContext = createContext<SettingsState | null>(null);

/** Gives the screens of a window its settings, and keeps the main process informed while no screen asks. */
export function SettingsProvider({ children }: { children: ReactNode }) {
	useEffect(() => {
		initializeSettings().catch((error: unknown) =>
			logger.warn("Failed to initialize settings store", { error: errorMessage(error) }, "settings"),
		);
		const stopWords = bridge.onDictionaryUpdated((words) => {
			if (Array.isArray(words)) keep("customDictionary", words);
		});
		const stopTelling = keepMainInformed();
		return () => {
			stopWords?.();
			stopTelling();
		};
	}, []);
	return <SettingsContext value={useSettingsStore()}>{children}</SettingsContext>;
}

/** Redraws on every change of a setting; a part that shows one value selects it from `useSettingsStore`. */
export function useSettings(): SettingsState {
	const value = useContext(SettingsContext);
	if (!value) throw new Error("useSettings must be used within a SettingsProvider");
	return value;
}
