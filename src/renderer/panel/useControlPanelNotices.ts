import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { listenForNotices } from "#renderer/panel/panelNotices.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import { useManualUpdate } from "#renderer/updates/useManualUpdate.ts";
import { clearError, useIsUpdateRequired, useUpdateState } from "#renderer/updates/useUpdater.ts";
import { panel, usePanel } from "#renderer/windows/panelStore.ts";

/** What the control panel says by itself. Answers the guide to update by hand, which the frame shows. */
export function useControlPanelNotices(): ReturnType<typeof useManualUpdate> {
	const { toast, dismiss } = useToast();
	useEffect(() => {
		const openSummary = (noteId: number, folderId: number | null) => {
			panel.showSummaries(noteId);
			return openNote(noteId, folderId);
		};
		return listenForNotices(bridge, { show: toast, dismiss, openSummary, openSettings: panel.openSettings });
	}, [toast, dismiss]);
	useUpdateToasts();

	return useManualUpdate();
}

const say = (name: "ready" | "problem"): ToastOptions => ({
	title: i18n.t(`controlPanel.update.${name}Title`),
	description: i18n.t(`controlPanel.update.${name}Description`),
	variant: name === "ready" ? "success" : "destructive",
});
function useUpdateToasts(): void {
	const { toast } = useToast();
	const isReady = useUpdateState(({ status, isDownloading }) => status.updateDownloaded && !isDownloading);
	const error = useUpdateState((state) => state.error);
	const isRequired = useIsUpdateRequired();
	const isTold = usePanel((state) => state.isSettingsOpen) || isRequired; // these say it themselves
	useEffect(() => {
		if (isReady) toast(say("ready"));
	}, [isReady, toast]);
	useEffect(() => {
		if (!error || isTold) return;
		toast(say("problem"));
		clearError(); // else the settings would tell it again, perhaps hours later
	}, [error, isTold, toast]);
}
