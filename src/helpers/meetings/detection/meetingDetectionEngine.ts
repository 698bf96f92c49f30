import { CALL_DETECTION_ENABLED, MEETINGS_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { CalendarEvent } from "#types/calendar.ts";
import type {
	CallDetectedEvent,
	MeetingDetectionPreferences,
	MeetingEvent,
	MeetingNoteNavigation,
	RunningRecording,
} from "#types/meetings.ts";
import type { Result } from "#types/result.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { resolveCaptureMode } from "#utils/integrations/calendarCaptureMode.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { AudioActivityDetector } from "./audioActivityDetector.ts";
import { type MeetingNotesNeeds, resolveMeetingNote, syntheticMeetingEvent } from "./meetingNotes.ts";
import { type NoticedMeeting, offerOf } from "./meetingOffer.ts";
import { findRunningCallApps } from "./runningCallApps.ts";

/** Whoever has just stopped a recording or answered a question isn't asked at once. */
const REST_MS = 2500;
/** A window that hasn't begun to record by then won't do so any more: the user has gone elsewhere. */
const START_LIMIT_MS = 60_000;
const scope = "meeting";

interface EngineNeeds extends MeetingNotesNeeds, Pick<Broadcasting, "broadcastToWindows"> {
	googleCalendarManager: {
		getActiveMeetingState(): { activeMeeting: CalendarEvent | null; upcomingEvents: CalendarEvent[] };
		onRecordingStopped(eventId: string, isPerhaps?: boolean): void;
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
		| "isDictationActive"
		| "isForceUpdateLocked"
	>;
	runningRecordings: Pick<RunningRecordings, "list" | "findConversation" | "stop">;
	databaseManager: MeetingNotesNeeds["databaseManager"] &
		Pick<DatabaseManager, "getActiveEvents" | "getCaptureMode" | "getNote">;
	dialogs: Pick<ShellDialogs, "errorBox" | "isChoosing">;
	log?: Log;
}
type ActiveDetection = NoticedMeeting & {
	/** What its notice offers to record; missing until it was offered. */
	event?: MeetingEvent;
	/** While something else was still recorded, which ends before it. */
	isAccepted?: boolean;
	/** It began while a conversation was recorded: its user may have gone on into this meeting, or have been there all along. */
	isPerhapsRecorded?: boolean;
};

/** From a meeting that is noticed to the offer to record it, and on to its recording in a note. */
export class MeetingDetectionEngine {
	private preferences: MeetingDetectionPreferences = { processDetection: true, audioDetection: true };
	/** By "call:" and the application, or "calendar:" and the event. What stands here isn't offered again. */
	private readonly detections = new Map<string, ActiveDetection>();
	/** Those that wait for the end of a recording, or for the answer to another offer. */
	private queued: string[] = [];
	/** While it runs, nothing new begins. */
	private rest: NodeJS.Timeout | undefined;
	/** Who records what was accepted here, or is about to. */
	private recorder: RunningRecording["by"] | null = null;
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
			onCall: (call) => this._onCall(call),
			onCallEnded: (app) => this._retire(`call:${app}`),
		});
	}
	/** At the end of the application: whoever quits has stopped what was recorded. */
	stop(): void {
		const recorded = this.needs.runningRecordings.findConversation();
		if (recorded) this._onConversationEnd(recorded.noteId, true);
		this.needs.audioActivityDetector.stop();
		this.detections.clear();
		this.queued = [];
		clearTimeout(this.rest);
		this.rest = undefined;
	}

	onConversationBegin(noteId: number | null): void {
		const recorded = this._plannedFor(noteId);
		if (recorded) this._retire(`calendar:${recorded}`); // a "yes" to its question would end this recording
		this._goOn();
	}
	/** `ended` is missing when none had begun, as after a start that failed. `isStopped`: its window hasn't just gone. */
	onRecordingEnd(by: RunningRecording["by"], ended?: RunningRecording, isStopped = false): void {
		if (ended?.isConversation) this._onConversationEnd(ended.noteId, isStopped); // a single sentence isn't the meeting
		if (by === this.recorder) this.recorder = null;
		if (!this.recorder && !this.isRecording) this._restFor(this.accepted ? 0 : REST_MS);
	}
	private _onConversationEnd(noteId: number | null, isStopped: boolean): void {
		const { databaseManager, googleCalendarManager } = this.needs;
		const recorded = this._plannedFor(noteId);
		if (recorded) this._retire(`calendar:${recorded}`); // it has what was asked for
		if (recorded && isStopped) googleCalendarManager.onRecordingStopped(recorded);
		for (const { id } of databaseManager.getActiveEvents()) {
			const detection = this.detections.get(`calendar:${id}`);
			if (!detection || detection.isAccepted || !this.queued.includes(`calendar:${id}`)) continue;
			detection.isPerhapsRecorded = true;
			if (isStopped) googleCalendarManager.onRecordingStopped(id, true);
		}
	}
	/** The planned meeting that a note belongs to. */
	private _plannedFor(noteId: number | null): string | null {
		return (noteId !== null && this.needs.databaseManager.getNote(noteId)?.calendar_event_id) || null;
	}
	private get recordedMeeting(): string | null {
		return this._plannedFor(this.needs.runningRecordings.findConversation()?.noteId ?? null);
	}
	private get accepted(): string | undefined {
		return this.queued.find((id) => this.detections.get(id)?.isAccepted);
	}
	setMeetingModeActive(isActive: boolean): void {
		this.recorder = isActive ? "controlPanel" : null;
	}
	private get isRecording(): boolean {
		const { runningRecordings, windowManager } = this.needs;
		return runningRecordings.list().length > 0 || windowManager.isDictationActive();
	}
	/** Something is recorded, or about to be. */
	private get isBusy(): boolean {
		return this.isRecording || this.rest !== undefined;
	}
	/** A meeting is being recorded, or about to be: a call that begins meanwhile is that meeting. */
	private get isMeetingMode(): boolean {
		return this.recorder === "controlPanel" && this.isBusy;
	}
	/** The question about a planned meeting is answered before another one is asked. */
	private get isAsking(): boolean {
		return this.needs.windowManager.getPendingNotificationData()?.source === "calendar";
	}
	private _restFor(ms: number): void {
		clearTimeout(this.rest);
		this.rest = setTimeout(inBackground, ms, this.log, "The next meeting", () => this._takeUpQueued());
	}

	/** For the line that a recording's notice offers to paste into the call. */
	async getRunningMeetingApps(): Promise<{ appName: string }[]> {
		return this.preferences.processDetection ? findRunningCallApps() : [];
	}

	private _onCall(data: CallDetectedEvent): void {
		const id = `call:${data.app}`;
		if (this.detections.has(id) || this.isMeetingMode) return;
		const { activeMeeting } = this.needs.googleCalendarManager.getActiveMeetingState();
		if (activeMeeting) {
			this.log.info("The calendar has offered this call already", { event: activeMeeting.id }, scope);
			return;
		}
		this.detections.set(id, { source: "call", data });
		if (this.isBusy) this.queued.push(id);
		else this._offer(id);
	}
	promptForCalendarMeeting(event: CalendarEvent): void {
		const id = `calendar:${event.id}`;
		if (this.detections.has(id)) return;
		this.detections.set(id, { source: "calendar", data: { event } });
		if (this.isBusy || this.isAsking) this.queued.push(id);
		if (this.isAsking) return;
		// Who goes from one planned meeting into the next would have both in the first one's note.
		const recorded = this.recordedMeeting;
		if (!this.isBusy || (recorded && recorded !== event.id)) this._offer(id);
	}

	/**
	 * Meetings that the user has marked are recorded or offered one after the other, unless they are over or no longer
	 * marked. One that was perhaps recorded already is only offered. Of calls only the first is offered: the others were over before anybody could be asked, or will be soon.
	 */
	private async _takeUpQueued(): Promise<void> {
		this.rest = undefined;
		if (!this.needs.runningRecordings.findConversation()) this.recorder = null; // it never came
		if (this.isRecording) return this._offerOther(); // its end leads here again
		const { accepted } = this;
		if (accepted) return this.handleNotificationResponse(accepted, "start");

		const marked = this._queuedMeetings();
		const call = this.queued.find((id) => id.startsWith("call:"));
		for (const id of this.queued.filter((queued) => queued.startsWith("calendar:")))
			if (!marked.some((meeting) => meeting.id === id)) this.detections.delete(id);
		const next = marked.find(({ isAuto }) => isAuto) ?? (this.isAsking ? undefined : marked[0]);
		this.queued = marked.flatMap(({ id }) => (id === next?.id ? [] : [id]));
		if (next?.isAuto) {
			this.detections.delete(next.id);
			await this._recordMeeting(next.event, "calendar-auto");
		} else if (next) this._offer(next.id);
		else if (call && !this.isAsking) this._offer(call);
	}
	/** Of meetings that begin together one is recorded: whoever is in another one would have it in this one's note. Each is offered once meanwhile. */
	private _offerOther(): void {
		const recorded = this.recordedMeeting;
		if (!recorded || this.isAsking || this.accepted) return;
		const isNew = ({ id, event }: { id: string; event: CalendarEvent }) =>
			event.id !== recorded && !this.detections.get(id)?.event;
		const other = this._queuedMeetings().find(isNew);
		if (other) this._offer(other.id);
	}
	/** Those that go on and are still marked. */
	private _queuedMeetings() {
		const { databaseManager } = this.needs;
		return databaseManager.getActiveEvents().flatMap((event) => {
			const id = `calendar:${event.id}`;
			const { mode } = resolveCaptureMode({ event, lookup: databaseManager.getCaptureMode });
			const isAuto = mode === "auto" && !this.detections.get(id)?.isPerhapsRecorded;
			return mode !== "silent" && this.queued.includes(id) ? [{ id, event, isAuto }] : [];
		});
	}
	private _offer(detectionId: string): void {
		const detection = this.detections.get(detectionId);
		if (!detection) return;
		const { googleCalendarManager, windowManager, broadcastToWindows } = this.needs;
		const { upcomingEvents } = googleCalendarManager.getActiveMeetingState();
		const { imminentEvent, ...offer } = offerOf(detection, upcomingEvents);
		const { source } = detection;
		const key = detectionId.slice(source.length + 1);
		const { notificationsEnabled, notifyMeetingDetection } = windowManager.notificationPrefs;
		if (notificationsEnabled && notifyMeetingDetection && !windowManager.isForceUpdateLocked()) {
			this.detections.set(detectionId, { ...detection, event: offer.event });
			const shown = windowManager.showMeetingNotification({ detectionId, source, key, ...offer });
			inBackground(this.log, "The offer to record a meeting", shown);
		} else if (!this.queued.includes(detectionId)) this.detections.delete(detectionId);
		broadcastToWindows("meeting-detected", { ...detection, detectionId, imminentEvent });
	}

	/** With its notice, which could only offer what is over. */
	private _retire(detectionId: string): void {
		const { windowManager } = this.needs;
		this.detections.delete(detectionId);
		this.queued = this.queued.filter((id) => id !== detectionId);
		if (windowManager.getPendingNotificationData()?.detectionId === detectionId) {
			windowManager.dismissMeetingNotification();
			this._goOn();
		}
	}
	/** To the next question, which may not take a click that was meant for this one. */
	private _goOn(): void {
		const isFree = !this.isBusy || this.needs.runningRecordings.findConversation();
		if (this.queued.length > 0 && isFree) this._restFor(REST_MS);
	}

	/** Whoever doesn't answer doesn't want to be asked. Other planned meetings have been asked for. */
	handleNotificationTimeout(): void {
		this.needs.audioActivityDetector.dismiss();
		this.queued = this.queued.filter((id) => id.startsWith("calendar:"));
		for (const id of this.detections.keys()) if (!this.queued.includes(id)) this.detections.delete(id);
		this._goOn();
	}
	async handleNotificationResponse(detectionId: string, action: "start" | "dismiss"): Promise<void> {
		const detection = this.detections.get(detectionId);
		this._retire(detectionId);
		if (action === "dismiss") {
			if (detection) this.needs.audioActivityDetector.dismiss();
			if (detection?.source === "calendar")
				// nor does the next start of the application record it
				this.needs.googleCalendarManager.onRecordingStopped(detection.data.event.id);
			return;
		}
		if (!detection?.event) return;
		const { windowManager, runningRecordings } = this.needs;
		const isCall = detection.source === "call";
		const recorded = runningRecordings.findConversation();
		if (isCall ? windowManager.isDictationActive() : recorded) {
			this.detections.set(detectionId, { ...detection, isAccepted: true });
			this.queued.push(detectionId);
			if (!isCall && recorded) runningRecordings.stop(recorded.id);
		} else if (isCall) await this._recordCall(detection.event);
		else await this._recordMeeting(detection.event);
	}

	/** In the overlay: who is on a call doesn't want another window in front of it. */
	private async _recordCall(event: MeetingEvent): Promise<void> {
		const { note } = resolveMeetingNote(event, this.needs);
		const refusal = this.needs.windowManager.sendStartDictation({ noteId: note.id });
		if (refusal) await this._refuse(refusal);
		else this._awaitRecording("overlay");
	}
	/** In the control panel, which opens the note. While something else is recorded, it only does that. */
	private async _recordMeeting(
		event: MeetingEvent,
		trigger: MeetingNoteNavigation["trigger"] = "calendar-join",
	): Promise<void> {
		if (this.needs.windowManager.isForceUpdateLocked()) {
			if (trigger !== "calendar-auto") await this._refuse("update");
			return;
		}
		const isToBeRecorded = !this.needs.runningRecordings.findConversation();
		if (isToBeRecorded) this._awaitRecording("controlPanel");
		try {
			const { note, folderId } = resolveMeetingNote(event, this.needs);
			await this.needs.windowManager.queueMeetingNoteNavigation({
				noteId: note.id,
				folderId,
				event,
				trigger,
				isBehindDialog: this.needs.dialogs.isChoosing(),
			});
		} catch (error) {
			if (isToBeRecorded) this.onRecordingEnd("controlPanel");
			throw error;
		}
	}
	private _awaitRecording(by: RunningRecording["by"]): void {
		this.recorder = by;
		this._restFor(START_LIMIT_MS);
	}
	private async _refuse(reason: NonNullable<ReturnType<WindowManager["sendStartDictation"]>>): Promise<void> {
		const text = i18nMain.t(`meetingNotification.notRecorded.${reason}`);
		await this.needs.dialogs.errorBox(i18nMain.t("meetingNotification.notRecorded.title"), text);
	}

	async joinCalendarMeeting(eventId: string): Promise<Result<object>> {
		const event = this.needs.databaseManager.getCalendarEventById(eventId);
		if (!event) return { success: false, error: "Calendar event not found" };
		this._retire(`calendar:${eventId}`);
		await this._recordMeeting(event);
		return { success: true };
	}
	/** Meetings overlap, and nobody could undo a second recording over the first: the later one is offered, or waits for its end. */
	async autoStartCalendarMeeting(event: CalendarEvent): Promise<void> {
		if (!this.isBusy) return this._recordMeeting(event, "calendar-auto");
		this.log.info("A meeting begins while something is recorded", { eventId: event.id }, scope);
		this.promptForCalendarMeeting(event);
	}
	/** The hotkey's: what the calendar says is under way, else a meeting without a name. */
	async startManualMeeting(): Promise<void> {
		const [running] = this.needs.databaseManager.getActiveEvents();
		const untitled = i18nMain.t("notes.list.untitledNote");
		await this._recordMeeting(running ?? syntheticMeetingEvent("manual", untitled), "hotkey");
	}
}
