import { MEETING_CAPTURE_ENABLED } from "#config/productFeatures.ts";
import type { Pages } from "#helpers/windows/pages.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { MeetingNotificationData } from "#types/notices.ts";
import { NoticeWindow } from "./noticeWindow.ts";

const TIMEOUT_MS = 30_000;

export type MeetingNotice = ReturnType<typeof meetingNotice>;

/** Offers to record a call or a meeting that is about to begin. */
export const meetingNotice = (ctx: WindowsContext, pages: Pages) => {
	const { manager, platform, log } = ctx;
	/** On macOS it must not block clicks beside its card; the card asks for the mouse once the pointer is on it. */
	const letsClicksThrough = platform === "darwin";
	/** Assumed off until a window says otherwise: no notice is withheld on a guess. */
	let isOnboarding = false;
	const notice = new NoticeWindow(ctx, pages, {
		field: "notificationWindow",
		query: "meeting-notification",
		channel: "meeting-notification-data",
		appear: (window) => window.showWithoutFocus(),
		onFallback: () =>
			log.warn("Notification renderer did not signal ready, force-showing", undefined, "meeting"),
	});

	return {
		async showMeetingNotification(data: MeetingNotificationData): Promise<void> {
			if (!MEETING_CAPTURE_ENABLED) return;
			if (isOnboarding) {
				log.info("Meeting notification suppressed — onboarding in progress", undefined, "meeting");
				return;
			}
			if (!(await notice.open(data, { clickThrough: letsClicksThrough }))) return;
			notice.expireAfter(TIMEOUT_MS, () => manager.meetingDetectionEngine?.handleNotificationTimeout());
		},
		getPendingNotificationData: (): MeetingNotificationData | null => notice.data,
		showNotificationWindow: (height?: number): void => notice.ready(height),
		dismissMeetingNotification: (): void => notice.dismiss(),
		/** Elsewhere the window always takes clicks: one right after the pointer's return would come before the card's word. */
		setNotificationInteractivity(interactive: boolean): void {
			if (letsClicksThrough) notice.live?.setClickThrough(!interactive);
		},

		setOnboardingActive(active: boolean): void {
			const isActive = Boolean(active);
			if (isActive === isOnboarding) return;
			isOnboarding = isActive;
			log.info("Onboarding state changed", { active: isActive }, "meeting");
			if (isActive) notice.dismiss();
		},
	};
};
