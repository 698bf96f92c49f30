import type { Pages } from "#helpers/windows/pages.ts";
import { RECORDING_NOTICE_HEIGHT, RECORDING_NOTICE_LIVE_ROW_HEIGHT } from "#helpers/windows/windowConfig.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { RecordingNoticeData } from "#types/notices.ts";
import { NoticeWindow } from "./noticeWindow.ts";

/** Above the overlay and all its buttons, at the lower end of the control panel: that part of a note is mostly empty. */
const ROOM_HEIGHT = 334;

export type RecordingNotice = ReturnType<typeof recordingNotice>;

/** Reminds of a running recording until it is answered or the recording ends. */
export const recordingNotice = (ctx: WindowsContext, pages: Pages) => {
	const { manager } = ctx;
	let watchingPageId: number | null = null;
	let isMenuOpen = false;

	/** While the chat pop-out shows the call, the notice would only tell the same again; it lies above the overlay's menu. */
	const applyRecordingNoticeVisibility = () => {
		const { live, isReady } = notice;
		if (!live || !isReady) return;
		const popout = manager.chatPopoutWindow;
		if (isMenuOpen || (popout?.isVisible && popout.page.id === watchingPageId)) live.hide();
		else live.showWithoutFocus();
	};
	const notice = new NoticeWindow(ctx, pages, {
		field: "recordingNoticeWindow",
		query: "recording-notice",
		channel: "recording-notice-data",
		appear: applyRecordingNoticeVisibility,
		// It stays for long, and whoever is in a call writes along.
		findKeptFree: () => {
			const panel = manager.controlPanelWindow;
			if (!panel?.isVisible || panel.isMinimized) return [];
			return [{ ...panel.bounds, height: panel.bounds.height - ROOM_HEIGHT }];
		},
	});

	return {
		applyRecordingNoticeVisibility,
		async showRecordingNotice(data: Partial<RecordingNoticeData>): Promise<void> {
			const liveCall = Boolean(data.liveCall);
			const shown: RecordingNoticeData = {
				noteId: data.noteId ?? null,
				noteTitle: data.noteTitle ?? null,
				systemAudioActive: Boolean(data.systemAudioActive),
				consentNotice: data.consentNotice ?? null,
				liveCall,
			};
			const height = RECORDING_NOTICE_HEIGHT + (liveCall ? RECORDING_NOTICE_LIVE_ROW_HEIGHT : 0);
			await notice.open(shown, { height });
		},
		getPendingRecordingNoticeData: (): RecordingNoticeData | null => notice.data,
		showRecordingNoticeWindow: (): void => notice.ready(),
		keepPanelFree: (): void => notice.giveWay(),
		/** There the recording can be stopped. */
		makeWayForMenu(isOpen: boolean): void {
			isMenuOpen = isOpen;
			applyRecordingNoticeVisibility();
		},
		dismissRecordingNotice: (): void => notice.dismiss(),
		/** Only the chat pop-out hides the notice, whoever else watches the call. */
		noteLiveCallWatcher(pageId: number, isWatching: boolean): void {
			if (manager.chatPopoutWindow?.page.id !== pageId) return;
			watchingPageId = isWatching === true ? pageId : null;
			applyRecordingNoticeVisibility();
		},
	};
};
