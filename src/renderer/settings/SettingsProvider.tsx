import { createContext, type ReactNode, useContext, useEffect, useMemo } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useLocalStorage } from "#renderer/ui/useLocalStorage.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { initializeSettings } from "./initializeSettings.ts";
import { keepMainInformed } from "./mainPreferences.ts";
import type { SettingsState } from "./settingsState.ts";
import { getSettings, useSettingsStore } from "./settingsStore.ts";

export interface SettingsValue extends SettingsState {
	/** Words that the user corrects after pasting enter the dictionary. */
	autoLearnCorrections: boolean;
	setAutoLearnCorrections(isOn: boolean): void;
}
const SettingsContext = createContext<SettingsValue | null>(null);
const asFlag = { serialize: String, deserialize: (stored: string) => stored !== "false" };

/** Gives the screens of a window its settings, and keeps the main process informed while no screen asks. */
export function SettingsProvider({ children }: { children: ReactNode }) {
	const settings = useSettingsStore();
	const [autoLearnCorrections, keepAutoLearn] = useLocalStorage("autoLearnCorrections", true, asFlag);

	useEffect(() => {
		initializeSettings().catch((error: unknown) =>
			logger.warn("Failed to initialize settings store", { error: errorMessage(error) }, "settings"),
		);
		const stopWords = bridge.onDictionaryUpdated((words) => {
			if (Array.isArray(words)) getSettings().setCustomDictionary(words);
		});
		const stopTelling = keepMainInformed();
		return () => {
			stopWords?.();
			stopTelling();
		};
	}, []);
	useEffect(() => {
		bridge.setAutoLearnEnabled(autoLearnCorrections);
	}, [autoLearnCorrections]);

	const value = useMemo(
		() => ({ ...settings, autoLearnCorrections, setAutoLearnCorrections: keepAutoLearn }),
		[settings, autoLearnCorrections, keepAutoLearn],
	);
	return <SettingsContext value={value}>{children}</SettingsContext>;
}

/** Redraws on every change of a setting; a part that shows one value selects it from `useSettingsStore`. */
export function useSettings(): SettingsValue {
	const value = useContext(SettingsContext);
	if (!value) throw new Error("useSettings must be used within a SettingsProvider");
	return value;
}
