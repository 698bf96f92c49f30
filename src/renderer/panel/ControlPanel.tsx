import { lazy, Suspense, useEffect } from "react";
import { useControlPanelNotices } from "#hooks/panel/useControlPanelNotices.ts";
import { useIsNarrowWindow } from "#hooks/panel/useIsNarrowWindow.ts";
import { OPEN_SEARCH_EVENT, usePanelShortcuts } from "#hooks/panel/usePanelShortcuts.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { NotesView } from "#renderer/notes/NotesView.tsx";
import { useActiveNoteId } from "#renderer/notes/notesStore.ts";
import { WorkspaceSwitcher } from "#renderer/notes/WorkspaceSwitcher.tsx";
import { BackgroundActionToastListener } from "#renderer/notices/BackgroundActionToastListener.tsx";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ForcedUpdateGate } from "#renderer/updates/ForcedUpdateGate.tsx";
import { ManualUpdateDialog } from "#renderer/updates/ManualUpdateDialog.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { listenForRequests } from "./panelRequests.ts";
import { panel, usePanel } from "./panelStore.ts";
import { Sidebar } from "./Sidebar.tsx";
import { StatusBar } from "./StatusBar.tsx";
import { TitleBar } from "./TitleBar.tsx";
import { isViewAdmitted, type ViewConditions } from "./views.ts";

const SettingsDialog = lazy(() => import("#renderer/settings/dialog/SettingsDialog.tsx"));

/** The main window: title bar, rail, one view at a time, status bar. */
export default function ControlPanel() {
	const { view, isSettingsOpen, settingsSection } = usePanel((state) => state);
	const isAdvanced = useSettingsStore((state) => state.advancedMode);
	const hasCalendar = useSettingsStore((state) => state.gcalAccounts.length > 0);
	const conditions: ViewConditions = { isAdvanced, hasCalendar, isDevelopment: import.meta.env.DEV };
	const isAdmitted = isViewAdmitted(view, conditions);
	const hasOpenNote = useActiveNoteId() !== null;
	const isNarrow = useIsNarrowWindow() && view === "personal-notes" && hasOpenNote;

	useEffect(() => {
		if (!isAdmitted) panel.show("personal-notes");
	}, [isAdmitted]);
	useEffect(() => {
		rearmNoteFiles();
		return listenForRequests(bridge);
	}, []);
	usePanelShortcuts();
	const guide = useControlPanelNotices();

	const isInNotes = view === "personal-notes" || !isAdmitted;
	return (
		<div className="window">
			<TitleBar isNarrow={isNarrow} onSearch={openSearch} workspace={isInNotes && <WorkspaceSwitcher />} />
			{/* Below 1024 px "with-list" leaves the whole window to the note */}
			<div className={isInNotes ? `stage ${isNarrow ? "with-list" : "with-side"}` : "stage"}>
				<Sidebar conditions={conditions} />
				{isInNotes ? <NotesView /> : <ComingSoon />}
			</div>
			<StatusBar />
			<BackgroundActionToastListener />
			<ManualUpdateDialog open={guide.dialogOpen} onOpenChange={guide.setDialogOpen} plan={guide.plan} />
			<ForcedUpdateGate />
			{isSettingsOpen && (
				<Suspense>
					<SettingsDialog section={settingsSection} onClose={panel.closeSettings} />
				</Suspense>
			)}
		</div>
	);
}

const openSearch = () => {
	panel.show("personal-notes");
	setTimeout(() => window.dispatchEvent(new Event(OPEN_SEARCH_EVENT))); // once the list is there
};

/** The main process forgets at each start that it keeps Markdown copies. */
function rearmNoteFiles(): void {
	const { noteFilesEnabled, noteFilesPath } = getSettings();
	if (!noteFilesEnabled) return;
	const request = bridge.noteFilesSetEnabled?.(true, noteFilesPath || undefined, { skipRebuild: true });
	inBackground(logger, "The Markdown copies", request ?? Promise.resolve());
}

/** Seen in development only. */
function ComingSoon() {
	return (
		<main className="sheet">
			<EmptyState title="Coming with the next version" />
		</main>
	);
}
