import { as, domain, event, optional, pack, request, signal } from "#bridge/define.ts";
import type {
	MeetingDetection,
	MeetingDetectionPreferences,
	MeetingNoteNavigation,
} from "#types/meetings.ts";
import type {
	AppMenuAction,
	AppNotification,
	MeetingNotificationData,
	NotificationPreferences,
	RecordingNoticeData,
	UpdateNotificationData,
} from "#types/notices.ts";
import type { Result } from "#types/result.ts";
import type { SttQualitySettings, WhisperVadSettings } from "#types/speech.ts";

/**
 * A notice window asks for its data and reports when it can be shown. If it is slow to report, the data
 * comes as an event, too; the page takes whichever is first.
 */
export const notices = domain({
	meetingDetectionGetPreferences: optional(
		request(
			"meeting-detection-get-preferences",
			as<() => Result<{ preferences: MeetingDetectionPreferences }>>(),
		),
	),
	meetingDetectionSetPreferences: optional(
		request(
			"meeting-detection-set-preferences",
			as<(preferences: Partial<MeetingDetectionPreferences>) => Result>(),
		),
	),
	syncNotificationPreferences: optional(
		request("sync-notification-preferences", as<(preferences: Partial<NotificationPreferences>) => Result>()),
	),
	syncOnboardingState: optional(request("sync-onboarding-state", as<(active: boolean) => Result>())),
	setSpeakerDiarizationEnabled: optional(
		pack(
			request("meeting-set-speaker-diarization-enabled", as<(enabled: boolean) => Result>()),
			(enabled): [{ enabled: boolean }] => [{ enabled }],
		),
	),
	setMeetingSessionSpeakerConfig: optional(
		request(
			"meeting-set-session-speaker-config",
			as<(config: { enabled: boolean; expectedCount: number }) => Result>(),
		),
	),
	getWhisperVadConfig: optional(
		request("whisper-vad-get-config", as<() => Result<{ config: WhisperVadSettings }>>()),
	),
	setWhisperVadConfig: optional(
		request(
			"whisper-vad-set-config",
			as<(config: Partial<WhisperVadSettings>) => Result<{ config: WhisperVadSettings }>>(),
		),
	),
	getSttQualityConfig: optional(
		request("stt-quality-get-config", as<() => Result<{ config: SttQualitySettings }>>()),
	),
	setSttQualityConfig: optional(
		request(
			"stt-quality-set-config",
			as<(config: Partial<SttQualitySettings>) => Result<{ config: SttQualitySettings }>>(),
		),
	),
	onMeetingDetected: optional(event("meeting-detected", as<MeetingDetection>())),
	/** Nothing sends it. */
	onMeetingDetectedStartRecording: optional(event("meeting-detected-start-recording", as<void>())),

	onMeetingNotificationData: optional(event("meeting-notification-data", as<MeetingNotificationData>())),
	getMeetingNotificationData: optional(
		request("get-meeting-notification-data", as<() => MeetingNotificationData | null>()),
	),
	meetingNotificationReady: optional(request("meeting-notification-ready", as<() => void>())),
	meetingNotificationRespond: optional(
		request(
			"meeting-notification-respond",
			as<(detectionId: string, action: "start" | "dismiss") => Result>(),
		),
	),
	joinCalendarMeeting: optional(request("join-calendar-meeting", as<(eventId: string) => Result>())),
	/** Asking takes what was pending, as `consumePendingNoteRecordingToggle`. */
	getPendingMeetingNoteNavigation: optional(
		request("get-pending-meeting-note-navigation", as<() => MeetingNoteNavigation | null>()),
	),
	onMeetingNoteNavigationPending: optional(signal("meeting-note-navigation-pending")),
	consumePendingNoteRecordingToggle: optional(
		request("consume-pending-note-recording-toggle", as<() => boolean>()),
	),
	onNoteRecordingTogglePending: optional(signal("note-recording-toggle-pending")),
	onNavigateToNote: optional(event("navigate-to-note", as<{ noteId: number; folderId: number | null }>())),
	onAppMenuAction: optional(event("app-menu-action", as<{ action: AppMenuAction }>())),

	onUpdateNotificationData: optional(event("update-notification-data", as<UpdateNotificationData>())),
	getUpdateNotificationData: optional(
		request("get-update-notification-data", as<() => UpdateNotificationData | null>()),
	),
	updateNotificationReady: optional(request("update-notification-ready", as<() => void>())),
	updateNotificationRespond: optional(
		request(
			"update-notification-respond",
			as<(action: "update" | "install" | "dismiss") => { success: true }>(),
		),
	),

	notifyBrewComplete: optional(
		request(
			"notify-brew-complete",
			as<(payload: { noteId: number; actionName?: string | null }) => Result>(),
		),
	),
	notifyRecordingStarted: optional(
		request(
			"notify-recording-started",
			as<(payload: { noteId?: number | null; systemAudioActive: boolean }) => Result>(),
		),
	),
	notifyRecordingStopped: optional(request("notify-recording-stopped", as<() => Result>())),
	onAppNotification: optional(event("app-notification", as<AppNotification>())),
	onAppNotificationPrefOff: optional(
		event("app-notification-pref-off", as<{ key: keyof NotificationPreferences }>()),
	),
	onRecordingNoticeData: optional(event("recording-notice-data", as<RecordingNoticeData>())),
	getRecordingNoticeData: optional(
		request("get-recording-notice-data", as<() => RecordingNoticeData | null>()),
	),
	recordingNoticeReady: optional(request("recording-notice-ready", as<() => { success: true }>())),
	recordingNoticeRespond: optional(
		request(
			"recording-notice-respond",
			as<(action: "dismiss" | "dontShowAgain" | "copied" | "openLiveCall") => Result>(),
		),
	),

	/** For the account of the given token, else for the one that is signed in. */
	syncPushSettings: optional(
		request(
			"sync-push-settings",
			as<(settings: Record<string, unknown>, tokenOverride?: string) => Result<{ updatedAt: string }>>(),
		),
	),
	syncPullSettings: optional(
		request(
			"sync-pull-settings",
			as<
				(tokenOverride?: string) => {
					settings: Record<string, unknown> | null;
					updatedAt?: string;
					error?: string;
				}
			>(),
		),
	),
});
