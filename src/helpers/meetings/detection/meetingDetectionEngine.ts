import { CALL_DETECTION_ENABLED, MEETINGS_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import type {
	CallDetectedEvent,
	MeetingDetectionPreferences,
	MeetingEvent,
	MeetingNoteNavigation,
} from "#types/meetings.ts";
import type { Result } from "#types/result.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { AudioActivityDetector } from "./audioActivityDetector.ts";
import { type MeetingNotesNeeds, resolveMeetingNote, syntheticMeetingEvent } from "./meetingNotes.ts";
import { type NoticedMeeting, offerOf } from "./meetingOffer.ts";
import { findRunningCallApps } from "./runningCallApps.ts";

/** Whoever has just stopped a recording isn't asked at once. */
const POST_RECORDING_DELAY_MS = 2500;
/** A window that hasn't begun to record by then won't do so any more: the user has gone elsewhere. */
const START_LIMIT_MS = 60_000;
const scope = "meeting";

interface EngineNeeds extends MeetingNotesNeeds, Pick<Broadcasting, "broadcastToWindows"> {
	googleCalendarManager: {
		getActiveMeetingState(): { activeMeeting: CalendarEvent | null; upcomingEvents: CalendarEvent[] };
	};
	audioActivityDetector: Pick<AudioActivityDetector, "start" | "stop" | "dismiss">;
	windowManager: Pick<
		WindowManager,
		| "notificationPrefs"
		| "showMeetingNotification"
		| "getPendingNotificationData"
		| "dismissMeetingNotification"
		| "queueMeetingNoteNavigation"
		| "sendStartDictation"
	>;
	databaseManager: MeetingNotesNeeds["databaseManager"] & Pick<DatabaseManager, "getActiveEvents">;
	dialogs: Pick<ShellDialogs, "errorBox">;
	log?: Log;
}
/** `event` is what its notice offers to record. */
type ActiveDetection = NoticedMeeting & { event?: MeetingEvent };

/** From a meeting that is noticed to the offer to record it, and on to its recording in a note. */
export class MeetingDetectionEngine {
	private preferences: MeetingDetectionPreferences = { processDetection: true, audioDetection: true };
	/** By "call:" and the application, or "calendar:" and the event. What stands here isn't offered again. */
	private readonly detections = new Map<string, ActiveDetection>();
	/** Those that wait for the end of a recording. */
	private queued: string[] = [];
	/** Whoever records at the moment. */
	private readonly recorders = new Set<unknown>();
	private rest: NodeJS.Timeout | undefined;
	/** When the recording of a meeting was asked for. */
	private meetingSince: number | null = null;
	private readonly log: Log;

	constructor(private readonly needs: EngineNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	getPreferences(): MeetingDetectionPreferences {
		return { ...this.preferences };
	}
	setPreferences(changes: Partial<MeetingDetectionPreferences>): void {
		this.log.info("Updating detection preferences", changes, scope);
		this.preferences = { ...this.preferences, ...changes };
		this.start();
	}
	start(): void {
		const { audioActivityDetector: detector } = this.needs;
		if (!(MEETINGS_ENABLED || CALL_DETECTION_ENABLED) || !this.preferences.audioDetection) {
			detector.stop();
			return;
		}
		detector.start({
			onCall: (call) => this.onCall(call),
			onCallEnded: (app) => this.retire(`call:${app}`),
		});
	}
	stop(): void {
		this.needs.audioActivityDetector.stop();
		this.forgetOffers();
		clearTimeout(this.rest);
		this.rest = undefined;
	}

	/** Only whoever began a recording ends it. A start that fails is told as an end. */
	setUserRecording(isRecording: boolean, recorder: unknown): void {
		const wasRecording = this.recorders.size > 0;
		if (isRecording) this.recorders.add(recorder);
		else this.recorders.delete(recorder);
		if (this.recorders.size === 0) this.meetingSince = null;
		if (wasRecording === this.recorders.size > 0) return;
		clearTimeout(this.rest);
		this.rest = wasRecording ? setTimeout(() => this.offerQueued(), POST_RECORDING_DELAY_MS) : undefined;
	}
	setMeetingModeActive(isActive: boolean): void {
		this.meetingSince = isActive ? Date.now() : null;
	}
	/** A meeting is being recorded, or about to be: a call that begins meanwhile is that meeting. */
	private get isMeetingMode(): boolean {
		const { meetingSince } = this;
		return meetingSince !== null && (this.recorders.size > 0 || Date.now() - meetingSince < START_LIMIT_MS);
	}

	/** For the line that a recording's notice offers to paste into the call. */
	async getRunningMeetingApps(): Promise<{ appName: string }[]> {
		return this.preferences.processDetection ? findRunningCallApps() : [];
	}

	private onCall(data: CallDetectedEvent): void {
		const id = `call:${data.app}`;
		if (this.detections.has(id) || this.isMeetingMode) return;
		const { activeMeeting } = this.needs.googleCalendarManager.getActiveMeetingState();
		if (activeMeeting) {
			this.log.info("The calendar has offered this call already", { event: activeMeeting.id }, scope);
			return;
		}
		this.detections.set(id, { source: "call", data });
		if (this.recorders.size > 0 || this.rest) this.queued.push(id);
		else this.offer(id);
	}
	promptForCalendarMeeting(event: CalendarEvent): void {
		const id = `calendar:${event.id}`;
		if (this.detections.has(id) || this.recorders.size > 0) return;
		this.detections.set(id, { source: "calendar", data: { event } });
		this.offer(id);
	}

	/** The others were over before anybody could be asked, or will be soon. */
	private offerQueued(): void {
		this.rest = undefined;
		const [first] = this.queued.splice(0);
		if (first !== undefined && !this.isMeetingMode) this.offer(first);
	}
	private offer(detectionId: string): void {
		const detection = this.detections.get(detectionId);
		if (!detection) return;
		const { googleCalendarManager, windowManager, broadcastToWindows } = this.needs;
		const { upcomingEvents } = googleCalendarManager.getActiveMeetingState();
		const { imminentEvent, ...offer } = offerOf(detection, upcomingEvents);
		const { source } = detection;
		const key = detectionId.slice(source.length + 1);
		const { notificationsEnabled, notifyMeetingDetection } = windowManager.notificationPrefs;
		if (notificationsEnabled && notifyMeetingDetection) {
			this.detections.set(detectionId, { ...detection, event: offer.event });
			const shown = windowManager.showMeetingNotification({ detectionId, source, key, ...offer });
			inBackground(this.log, "The offer to record a meeting", shown);
		} else this.detections.delete(detectionId);
		broadcastToWindows("meeting-detected", { ...detection, detectionId, imminentEvent });
	}

	/** With its notice, which could only offer what is over. */
	private retire(detectionId: string): void {
		const { windowManager } = this.needs;
		this.detections.delete(detectionId);
		this.queued = this.queued.filter((id) => id !== detectionId);
		if (windowManager.getPendingNotificationData()?.detectionId === detectionId) {
			windowManager.dismissMeetingNotification();
		}
	}
	private forgetOffers(): void {
		this.detections.clear();
		this.queued = [];
	}

	/** Whoever doesn't answer doesn't want to be asked. */
	handleNotificationTimeout(): void {
		this.needs.audioActivityDetector.dismiss();
		this.forgetOffers();
	}
	async handleNotificationResponse(detectionId: string, action: "start" | "dismiss"): Promise<void> {
		const detection = this.detections.get(detectionId);
		this.retire(detectionId);
		if (action === "dismiss") {
			if (detection) this.needs.audioActivityDetector.dismiss();
		} else if (detection?.event) {
			await (detection.source === "call"
				? this.recordCall(detection.event)
				: this.recordMeeting(detection.event));
		}
	}

	/** In the overlay: who is on a call doesn't want another window in front of it. */
	private async recordCall(event: MeetingEvent): Promise<void> {
		const { note } = resolveMeetingNote(event, this.needs);
		const refusal = this.needs.windowManager.sendStartDictation({ noteId: note.id });
		if (!refusal) return;
		const reason = i18nMain.t(`meetingNotification.notRecorded.${refusal}`);
		await this.needs.dialogs.errorBox(i18nMain.t("meetingNotification.notRecorded.title"), reason);
	}
	/** In the control panel, which opens the note. While something else is recorded, it only does that. */
	private async recordMeeting(
		event: MeetingEvent,
		trigger: MeetingNoteNavigation["trigger"] = "calendar-join",
	): Promise<void> {
		const isToBeRecorded = this.recorders.size === 0;
		if (isToBeRecorded) this.setMeetingModeActive(true);
		try {
			const { note, folderId } = resolveMeetingNote(event, this.needs);
			await this.needs.windowManager.queueMeetingNoteNavigation({
				noteId: note.id,
				folderId,
				event,
				trigger,
			});
		} catch (error) {
			if (isToBeRecorded) this.setMeetingModeActive(false);
			throw error;
		}
	}

	async joinCalendarMeeting(eventId: string): Promise<Result<object>> {
		const event = this.needs.databaseManager.getCalendarEventById(eventId);
		if (!event) return { success: false, error: "Calendar event not found" };
		this.retire(`calendar:${eventId}`);
		await this.recordMeeting(event);
		return { success: true };
	}
	/** Meetings overlap, and nobody could undo a second recording over the first. */
	async autoStartCalendarMeeting(event: CalendarEvent): Promise<void> {
		const isRecording = this.recorders.size > 0 || this.isMeetingMode;
		if (isRecording) this.log.info("Skipping auto-start — already recording", undefined, scope);
		else await this.recordMeeting(event, "calendar-auto");
	}
	/** The hotkey's: what the calendar says is under way, else a meeting without a name. */
	async startManualMeeting(): Promise<void> {
		const [running] = this.needs.databaseManager.getActiveEvents();
		const untitled = i18nMain.t("notes.list.untitledNote");
		await this.recordMeeting(running ?? syntheticMeetingEvent("manual", untitled), "hotkey");
	}
}
