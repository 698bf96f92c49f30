import { createContext, useCallback, useContext, useMemo, useState } from "react";
import type { SettingsNavSection } from "#config/settingsSections.ts";
import { useHoldToTalk } from "#renderer/hotkeys/useHoldToTalk.ts";
import { useDialogs } from "#renderer/ui/useDialogs.ts";

/** Everything that takes a while and may be left behind for another section. */
export type SettingsWork =
	"noteFiles" | "removeModels" | "resetApp" | "clearAudio" | "signOut" | "deleteAccount";

/** What the sections share as long as the settings are open. */
export function useSettingsPageState(onNavigateToSection: (section: SettingsNavSection) => void) {
	const dialogs = useDialogs();
	const { showConfirmDialog, showAlertDialog } = dialogs;
	const [running, setRunning] = useState<readonly SettingsWork[]>([]);
	const linuxPttAvailable = useHoldToTalk();
	const run = useCallback(async <T>(work: SettingsWork, act: () => Promise<T>): Promise<T> => {
		setRunning((others) => [...others, work]);
		return act().finally(() => setRunning((all) => all.filter((other) => other !== work)));
	}, []);
	const page = useMemo(
		() => ({
			showConfirmDialog,
			showAlertDialog,
			onNavigateToSection,
			/** Work that has begun: its control is off and says so. */
			running,
			run,
			/** False once the key listener was refused access to the keyboard. */
			linuxPttAvailable,
		}),
		[showConfirmDialog, showAlertDialog, onNavigateToSection, running, run, linuxPttAvailable],
	);
	return { page, dialogs };
}

type SettingsPageState = ReturnType<typeof useSettingsPageState>["page"];
export const SettingsPageContext = createContext<SettingsPageState | null>(null);

export function useSettingsPage(): SettingsPageState {
	const page = useContext(SettingsPageContext);
	if (!page) throw new Error("useSettingsPage must be used within the settings");
	return page;
}
