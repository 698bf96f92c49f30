/*
 * Decides whether a release is announced and for how long, and leaves the window itself to
 * `NoticeWindow`. A refusal is remembered for as long as this object lives, and it holds back
 * plain offers until a downloaded or forced update clears it.
 */
import type { Pages } from "#helpers/windows/pages.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { UpdateNotificationData } from "#types/notices.ts";
import type { UpdateInfoResult } from "#types/updates.ts";
import { updatesByHand } from "#utils/windows/manualUpdate.ts";
import { NoticeWindow } from "./noticeWindow.ts";

/**
 * Time until the notice is hidden; its window is destroyed a second later.
 */
const VISIBLE_MS = { available: 5000, downloaded: 8000 };

export type UpdateNotice = ReturnType<typeof updateNotice>;

/** Tells of a release that is available, downloaded or required. */
export const updateNotice = (ctx: WindowsContext, pages: Pages) => {
	/** The user has closed such a notice: no more offers in this run. */
	let isDismissed = false;
	const notice = new NoticeWindow(ctx, pages, {
		field: "updateNotificationWindow",
		query: "update-notification",
		channel: "update-notification-data",
		appear: (window) => window.showWithoutFocus(),
	});

	return {
		async showUpdateNotification(
			info: Pick<UpdateInfoResult, "version" | "releaseDate" | "forceUpdate">,
			state: UpdateNotificationData["state"] = "available",
		): Promise<void> {
			const forceUpdate = Boolean(info.forceUpdate);
			// This has to come before the check below, or an earlier refusal would also swallow
			// these.
			if (forceUpdate || state === "downloaded") isDismissed = false;
			if (isDismissed) return;
			const manualInstall = updatesByHand(ctx.platform);
			const { version = "", releaseDate } = info;
			const isOpen = await notice.open({ version, releaseDate, state, forceUpdate, manualInstall });
			// When `open` answers false, another notice may hold the field, and a countdown
			// started here would take that one down.
			if (isOpen && !forceUpdate) notice.expireAfter(VISIBLE_MS[state]);
		},
		getPendingUpdateNotificationData: (): UpdateNotificationData | null => notice.data,
		showUpdateNotificationWindow: (height?: number): void => notice.ready(height),
		/** `persistent`: the user wants no further offers. */
		dismissUpdateNotification({ persistent = true }: { persistent?: boolean } = {}): void {
			// Expiry goes straight to `notice.dismiss()`, so a notice that merely ran out doesn't
			// count as a refusal.
			if (persistent) isDismissed = true;
			notice.dismiss();
		},
	};
};
