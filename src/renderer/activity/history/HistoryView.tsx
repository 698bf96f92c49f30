/*
 * Gathers the history store, hotkey, settings and cloud notice into the props of
 * `TranscriptionsView`. The handlers come from `useHistoryActions`, which also holds the state of
 * the two dialogs rendered beside the list.
 */
import { useState } from "react";
import { useStore } from "zustand";
import { useCloudNotice } from "#renderer/account/cloudMigration.ts";
import { transcriptionHistory } from "#renderer/activity/historyStore.ts";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { AlertDialog, ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import { TranscriptionsView } from "./TranscriptionsView.tsx";
import { useHistoryActions } from "./useHistoryActions.ts";

/** The history in the control panel, with all that can be done there. */
export default function HistoryView() {
	const { transcriptions, isLoading } = useStore(transcriptionHistory.store);
	const { hotkey } = useHotkey();
	const isTidied = useSettingsStore((settings) => settings.useCleanupModel);
	// Storage is read once, at mounting, and just the exact text "true" counts as dismissed; a
	// missing entry gives false. The setter changes this state alone and writes nothing to
	// storage.
	const [isOfferDismissed, setIsOfferDismissed] = useState(
		() => localStorage.getItem("aiCTADismissed") === "true",
	);
	const hasCloudNotice = useCloudNotice(({ isShown }) => isShown);
	// `dialogs` is split off because the rest is spread into the list as props.
	const { dialogs, ...actions } = useHistoryActions();
	return (
		<>
			<TranscriptionsView
				{...actions}
				history={transcriptions}
				isLoading={isLoading}
				hotkey={hotkey}
				showCloudMigrationBanner={hasCloudNotice}
				setShowCloudMigrationBanner={(isShown) => useCloudNotice.setState({ isShown })}
				aiCTADismissed={isOfferDismissed}
				setAiCTADismissed={setIsOfferDismissed}
				useCleanupModel={isTidied}
				onOpenSettings={panel.openSettings}
			/>
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
			<AlertDialog {...dialogs.alertDialog} onClose={dialogs.hideAlertDialog} />
		</>
	);
}
