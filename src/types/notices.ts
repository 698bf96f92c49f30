import type { MeetingEvent } from "./meetings.ts";

/** What the small notice windows show, and notices in the control panel. */
export interface MeetingNotificationData {
	detectionId: string;
	source: "call" | "calendar";
	/** Of the call's application, or the id of the calendar event. */
	key: string;
	title: string;
	body: string;
	event: MeetingEvent;
}

export interface UpdateNotificationData {
	version: string;
	releaseDate?: string;
	state: "available" | "downloaded";
	/** Can't be closed. */
	forceUpdate: boolean;
	/** Updates through the install guide instead of a download. */
	manualInstall: boolean;
}

/** Whether the recording notice offers a line to paste into the call, and which application it names. */
export interface ConsentNoticePlan {
	offer: boolean;
	appName: string | null;
	reason: "mic-only" | "no-app" | "named" | "ambiguous";
}
export interface RecordingNoticeData {
	noteId: number | null;
	noteTitle: string | null;
	systemAudioActive: boolean;
	consentNotice: ConsentNoticePlan | null;
	/** The notice can open the live transcript. */
	liveCall: boolean;
}

export interface AppNotification {
	kind: "brewComplete" | "recordingStarted";
	noteId?: number | null;
	folderId?: number | null;
	/** Placeholders of its text. */
	params?: Record<string, string | number>;
}

export type NotificationPreference =
	| "notificationsEnabled"
	| "notifyMeetingDetection"
	| "notifyCalendarReminders"
	| "notifyUpdates"
	| "notifyBrewComplete"
	| "notifyRecordingStarted"
	| "speakRecordingNotice";
export type NotificationPreferences = Record<NotificationPreference, boolean>;

export type AppMenuAction =
	| "new-note"
	| "new-folder"
	| "import-audio"
	| "export-note"
	| "export-transcript"
	| "search"
	| "toggle-list"
	| "toggle-inspector"
	| "toggle-focus"
	| "open-settings";
