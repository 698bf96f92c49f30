import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { afterKeptKeys, dropKeptKeys, keepKeys } from "#renderer/ui/keptKeys.ts";
import type { MeetingEvent, RecordingKind } from "#types/meetings.ts";
import type { AppMenuAction } from "#types/notices.ts";

export type ControlPanelView =
	| "personal-notes"
	| "chat"
	| "calendar"
	| "integrations"
	| "dashboard"
	| "transcriptions"
	| "upload"
	| "meetings"
	| "dictionary";

/** The notes view opens the note and records into it. */
export interface RecordingRequest {
	noteId: number;
	/** 0 without a folder. */
	folderId: number;
	kind: RecordingKind;
	/** The calendar's, if the meeting has one. */
	event: MeetingEvent | null;
}
/** What menus and keys ask of the view that they open. */
export type ViewRequest = Exclude<AppMenuAction, "open-settings" | "import-audio" | "search">;

interface PanelState {
	view: ControlPanelView;
	isSearchOpen: boolean;
	isSettingsOpen: boolean;
	/** Where the settings open; none for their first page. */
	settingsSection: string | undefined;
	recordingRequest: RecordingRequest | null;
	/** A note that opens at its recordings, since what somebody looks for was said there, or at its summaries. */
	pageRequest: { noteId: number; tab: "recordings" | "brews" } | null;
	viewRequest: ViewRequest | null;
}

/** What the frame shows. A reload of the window starts it afresh. */
const store = createStore<PanelState>(() => ({
	view: "personal-notes",
	isSearchOpen: false,
	isSettingsOpen: false,
	settingsSection: undefined,
	recordingRequest: null,
	pageRequest: null,
	viewRequest: null,
}));
export const usePanel = <T>(select: (state: PanelState) => T): T => useStore(store, select);
const showSearch = () => {
	keepKeys("", panel.leaveSearch); // its field comes a moment later
	store.setState({ isSearchOpen: true });
};
export const panel = {
	currentView: (): ControlPanelView => store.getState().view,
	/** What was asked for doesn't stay hidden behind a dialog. */
	show: (view: ControlPanelView) => {
		panel.closeSearch();
		panel.closeSettings();
		if (view === "chat" && panel.currentView() !== view) keepKeys(); // its field may have to be loaded first
		store.setState({ view });
	},
	/** The view has gone, perhaps by a switch of the settings. */
	leaveView: () => store.setState({ view: "personal-notes" }),
	openSearch: () => {
		if (!store.getState().isSearchOpen) afterKeptKeys(showSearch);
	},
	closeSearch: () => store.setState({ isSearchOpen: false }),
	/** By somebody who wants nothing of it, perhaps before its field has come. */
	leaveSearch: () => {
		panel.closeSearch();
		dropKeptKeys();
	},
	openSettings: (settingsSection?: string) => store.setState({ isSettingsOpen: true, settingsSection }),
	closeSettings: () => store.setState({ isSettingsOpen: false, settingsSection: undefined }),
	requestRecording: (recordingRequest: RecordingRequest | null) => store.setState({ recordingRequest }),
	showSpoken: (noteId: number | null) =>
		store.setState({ pageRequest: noteId === null ? null : { noteId, tab: "recordings" } }),
	showSummaries: (noteId: number) => store.setState({ pageRequest: { noteId, tab: "brews" } }),
	ask: (viewRequest: ViewRequest) => store.setState({ viewRequest }),
};

/** A view that is still being loaded finds what was asked of it when it comes. */
export function useViewRequest(wanted: ViewRequest, run: () => void): void {
	const isAsked = usePanel(({ viewRequest }) => viewRequest === wanted);
	const act = useEffectEvent(run);
	useEffect(() => {
		if (!isAsked) return;
		store.setState({ viewRequest: null });
		act();
	}, [isAsked]);
}
