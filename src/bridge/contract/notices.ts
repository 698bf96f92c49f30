import { as, domain, EXPECTED_NOW, event, request, signal } from "#bridge/define.ts";
import type { MeetingDetection, MeetingNoteNavigation } from "#types/meetings.ts";
import type {
	AppMenuAction,
	AppNotification,
	MeetingNotificationData,
	NotificationPreferences,
	RecordingNoticeData,
	UpdateNotificationData,
} from "#types/notices.ts";
import type { Result } from "#types/result.ts";

/**
 * A notice window asks for its data and reports when it can be shown. If it is slow to report, the data
 * comes as an event, too; the page takes whichever is first.
 */
export const notices = domain({
	syncNotificationPreferences: request(
		"sync-notification-preferences",
		as<(preferences: Partial<NotificationPreferences>) => Result>(),
	),
	syncOnboardingState: request("sync-onboarding-state", as<(active: boolean) => Result>()),
	onMeetingDetected: event("meeting-detected", as<MeetingDetection>()),
	/** Nothing sends it. */
	onMeetingDetectedStartRecording: event("meeting-detected-start-recording", as<void>()),

	onMeetingNotificationData: event("meeting-notification-data", as<MeetingNotificationData>()),
	getMeetingNotificationData: request(
		"get-meeting-notification-data",
		as<() => MeetingNotificationData | null>(),
	),
	/** With the height that the page needs; so has the notice of an update. */
	meetingNotificationReady: request("meeting-notification-ready", as<(height?: number) => void>()),
	meetingNotificationRespond: request(
		"meeting-notification-respond",
		as<(detectionId: string, action: "start" | "dismiss") => Result>(),
	),
	joinCalendarMeeting: request("join-calendar-meeting", as<(eventId: string) => Result>()),
	/** Asking takes what was pending, as `consumePendingNoteRecordingToggle`. */
	getPendingMeetingNoteNavigation: request(
		"get-pending-meeting-note-navigation",
		as<() => MeetingNoteNavigation | null>(),
	),
	onMeetingNoteNavigationPending: signal("meeting-note-navigation-pending", EXPECTED_NOW),
	consumePendingNoteRecordingToggle: request("consume-pending-note-recording-toggle", as<() => boolean>()),
	onNoteRecordingTogglePending: signal("note-recording-toggle-pending", EXPECTED_NOW),
	onNavigateToNote: event(
		"navigate-to-note",
		as<{ noteId: number; folderId: number | null; isSpoken?: boolean }>(),
		EXPECTED_NOW,
	),
	onAppMenuAction: event("app-menu-action", as<{ action: AppMenuAction }>(), EXPECTED_NOW),

	onUpdateNotificationData: event("update-notification-data", as<UpdateNotificationData>()),
	getUpdateNotificationData: request(
		"get-update-notification-data",
		as<() => UpdateNotificationData | null>(),
	),
	updateNotificationReady: request("update-notification-ready", as<(height?: number) => void>()),
	updateNotificationRespond: request(
		"update-notification-respond",
		as<(action: "update" | "install" | "dismiss") => { success: true }>(),
	),

	notifyBrewComplete: request(
		"notify-brew-complete",
		as<(payload: { noteId: number; actionName?: string | null }) => Result>(),
	),
	notifyRecordingStarted: request(
		"notify-recording-started",
		as<
			(payload: { noteId?: number | null; systemAudioActive: boolean; isConversation?: boolean }) => Result
		>(),
	),
	notifyRecordingStopped: request("notify-recording-stopped", as<() => Result>()),
	onAppNotification: event("app-notification", as<AppNotification>(), EXPECTED_NOW),
	onAppNotificationPrefOff: event(
		"app-notification-pref-off",
		as<{ key: keyof NotificationPreferences }>(),
		EXPECTED_NOW,
	),
	onRecordingNoticeData: event("recording-notice-data", as<RecordingNoticeData>()),
	getRecordingNoticeData: request("get-recording-notice-data", as<() => RecordingNoticeData | null>()),
	recordingNoticeReady: request("recording-notice-ready", as<() => { success: true }>()),
	recordingNoticeRespond: request(
		"recording-notice-respond",
		as<(action: "dismiss" | "dontShowAgain" | "copied" | "openLiveCall") => Result>(),
	),
});
