/*
 * Lays out the main window and decides which view, dialog and overlay it shows. The view and the
 * open overlays live in the panel store, which title bar, rail, shortcuts and requests from
 * outside change; this component reads them and falls back to the notes when the settings don't
 * admit the chosen view. While an update is required, search and settings stay hidden whatever the
 * store says. Listeners and notices that belong to the window as a whole are mounted here too, so
 * they work in every view.
 */
import "#renderer/windows/frame.css";
import { Suspense, useEffect, useLayoutEffect } from "react";
import { useCloudMigration } from "#renderer/account/cloudMigration.ts";
import { HistoryListener } from "#renderer/activity/HistoryListener.tsx";
import { bridge } from "#renderer/app/bridge.ts";
import { Listening } from "#renderer/app/Listening.tsx";
import { logger } from "#renderer/app/logger.ts";
import { takeUpPresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { useActiveNoteId } from "#renderer/notes/notesStore.ts";
import { WorkspaceSwitcher } from "#renderer/notes/workspaces/WorkspaceSwitcher.tsx";
import { BackgroundActionToastListener } from "#renderer/notices/BackgroundActionToastListener.tsx";
import { MicLevelMeter } from "#renderer/panel/status/MicLevelMeter.ts";
import { StatusBar } from "#renderer/panel/status/StatusBar.tsx";
import { MeetingPill } from "#renderer/panel/title/MeetingPill.tsx";
import { TitleBar } from "#renderer/panel/title/TitleBar.tsx";
import { useRecordingErrors } from "#renderer/panel/useRecordingErrors.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { classes } from "#renderer/ui/classes.ts";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { onDemand } from "#renderer/ui/onDemand.tsx";
import { Tooltips } from "#renderer/ui/Tooltip.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { ForcedUpdateGate } from "#renderer/updates/ForcedUpdateGate.tsx";
import { ManualUpdateDialog } from "#renderer/updates/ManualUpdateDialog.tsx";
import { useIsUpdateRequired } from "#renderer/updates/useUpdater.ts";
import { panel, usePanel } from "#renderer/windows/panelStore.ts";
import { useIsNarrowWindow } from "#renderer/windows/useIsNarrowWindow.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { PostMigrationDialog } from "./PostMigrationDialog.tsx";
import { listenForRequests } from "./panelRequests.ts";
import { Sidebar } from "./Sidebar.tsx";
import { UpdateButton } from "./UpdateButton.tsx";
import { useControlPanelNotices } from "./useControlPanelNotices.ts";
import { usePanelShortcuts } from "./usePanelShortcuts.ts";
import { isViewAdmitted, VIEWS, type ViewConditions } from "./views.ts";

/**
 * The module has a named export, while onDemand wants a default one, as SettingsModal brings
 * along. Either is loaded when first needed.
 */
const CommandSearch = onDemand(async () => {
	const { CommandSearch } = await import("#renderer/chat/CommandSearch.tsx");
	return { default: CommandSearch };
});
const SettingsModal = onDemand(() => import("#renderer/panel/settings/SettingsModal.tsx"));

export default function ControlPanelWindow() {
	return (
		<Tooltips>
			<ControlPanel />
			<Listening />
		</Tooltips>
	);
}

/** The main window: title bar, rail, one view at a time, status bar. */
function ControlPanel() {
	const { view, isSearchOpen, isSettingsOpen, settingsSection } = usePanel((state) => state);
	const isAdvanced = useSettingsStore((state) => state.advancedMode);
	// Reduced to a boolean inside the selector, so a further account doesn't render the window
	// again.
	const hasCalendar = useSettingsStore((state) => state.gcalAccounts.length > 0);
	const conditions: ViewConditions = { isAdvanced, hasCalendar };
	const isAdmitted = isViewAdmitted(view, conditions);
	// The effect below leaves a view that isn't admitted, but only after this render. Treating it
	// as the notes right away keeps the forbidden screen from appearing for that moment.
	const isInNotes = view === "personal-notes" || !isAdmitted;
	const { screen: Screen, hasList } = VIEWS[isInNotes ? "personal-notes" : view];
	const hasOpenNote = useActiveNoteId() !== null;
	const isRecording = useMeetingRecordingStore((state) => state.isRecording);
	// Width alone isn't enough: the rail goes only if a recording runs or a note is open in the
	// notes. Otherwise a narrow window would have no rail to choose a view with.
	const isNarrow = useIsNarrowWindow() && (isRecording || (isInNotes && hasOpenNote));
	const dialogs = useDialogs();
	const isLocked = useIsUpdateRequired();
	const overlayPlace = useSettingsStore((state) => state.panelStartPosition);

	// Brings the store in line, so that the rail marks the view which is really shown.
	useEffect(() => {
		if (!isAdmitted) panel.leaveView();
	}, [isAdmitted]);
	useEffect(() => listenForRequests(bridge), []);
	useEffect(takeUpPresetInstall, []);
	usePanelShortcuts({ isLocked });
	// What was asked for meanwhile doesn't pop up when the lock ends.
	useLayoutEffect(() => {
		// The work lies in the cleanup, which runs when isLocked turns false. As a layout effect
		// it does so before the browser paints, so an overlay opened in the store during the lock
		// doesn't flash up.
		if (!isLocked) return;
		return () => {
			panel.closeSearch();
			panel.closeSettings();
		};
	}, [isLocked]);
	// Shared by two children: UpdateButton opens the guide, ManualUpdateDialog shows it.
	const guide = useControlPanelNotices();
	useRecordingErrors();
	useCloudMigration();

	return (
		<div className="window" data-overlay={overlayPlace}>
			<MeetingPill />
			<TitleBar
				isNarrow={isNarrow}
				onSearch={panel.openSearch}
				workspace={isInNotes && <WorkspaceSwitcher />}
			/>
			<div className={classes("stage", hasList ? listLayout(isNarrow) : isNarrow && WITHOUT_RAIL)}>
				<Sidebar conditions={conditions} isHidden={isNarrow}>
					<UpdateButton ask={dialogs.showConfirmDialog} openGuideIfNeeded={guide.openIfNeeded} />
				</Sidebar>
				<Suspense fallback={<main className="sheet" />}>
					<Screen />
				</Suspense>
			</div>
			<StatusBar />
			<MicLevelMeter />
			<BackgroundActionToastListener />
			<HistoryListener />
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
			<PostMigrationDialog />
			<ManualUpdateDialog open={guide.dialogOpen} onOpenChange={guide.setDialogOpen} plan={guide.plan} />
			<ForcedUpdateGate />
			{isSearchOpen && !isLocked && <CommandSearch onClose={panel.leaveSearch} onNoteSelect={openFound} />}
			{isSettingsOpen && !isLocked && (
				<SettingsModal initialSection={settingsSection} onClose={panel.closeSettings} />
			)}
		</div>
	);
}

/**
 * Passed to CommandSearch as the choice of a result. It uses nothing of the component and so can
 * stand outside it.
 */
const openFound = (noteId: number, workspaceId: number | null, isSpoken: boolean) => {
	// Null for an ordinary note, which clears the mark that an earlier spoken one may have left.
	panel.showSpoken(isSpoken ? noteId : null);
	// The note opens without anyone waiting for it; the text names the task in the log should it
	// fail.
	inBackground(
		logger,
		"Opening a note that was found",
		openNote(noteId, workspaceId, { isToBeWritten: !isSpoken }),
	);
};

/** In a narrow window "with-list" leaves everything to the note. */
const listLayout = (isNarrow: boolean) => (isNarrow ? "with-list" : "with-side");
/**
 * The rail's column shrinks to nothing. minmax(0,1fr) lets the other column get narrower than its
 * content, which a plain 1fr would not.
 */
const WITHOUT_RAIL = "grid-cols-[0_minmax(0,1fr)]!";
