import { MEETING_CAPTURE_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { CalendarCaptureMode, CalendarEvent } from "#types/calendar.ts";
import { resolveCaptureMode, shouldActOnCaptureMode } from "#utils/integrations/calendarCaptureMode.ts";
import { resolveMeetingLink } from "#utils/integrations/meetingLink.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

type MeetingPromptHandler = (event: CalendarEvent, mode: CalendarCaptureMode) => void;

export interface MeetingNeeds {
	databaseManager: Pick<
		DatabaseManager,
		"getUpcomingEvents" | "getActiveEvents" | "getCaptureMode" | "getAppMeta" | "setAppMeta"
	>;
	windowManager: Pick<WindowManager, "notificationPrefs">;
	broadcastToWindows: Broadcasting["broadcastToWindows"];
	openExternal(url: string): Promise<void>;
}

/** Running meetings whose recording somebody has stopped: the next start of the application doesn't begin it again. */
const STOPPED = "stopped_meetings";
/** Those that began while another one was recorded, perhaps with them: the next start only offers them. */
const PERHAPS_RECORDED = "perhaps_recorded_meetings";
/** Not that of another day to which it may be moved. */
const occurrenceOf = ({ id, start_time }: CalendarEvent): string => `${id} ${start_time}`;
/** By a clock that is ahead for a moment running meetings seem over, so that more than these stay in the lists. */
const LISTED = 20;
/** Clocks are put right by seconds again and again. */
const CLOCK_MS = 10_000;
const isAhead = (startTime: string): boolean => Date.parse(startTime) > Date.now() + CLOCK_MS;
/** Longer waits overflow, and end at once. */
const LONGEST_WAIT_MS = 86_400_000;

/** Notices when a meeting of the calendar begins and ends, from what is stored. */
export class MeetingTimers {
	private nextMeetingTimer: NodeJS.Timeout | undefined;
	private meetingEndTimer: NodeJS.Timeout | undefined;
	/** While it runs, nothing begins. */
	private hold: NodeJS.Timeout | undefined;
	private activeMeeting: CalendarEvent | null = null;
	/** When each occurrence began. It begins once in a run, unless it was postponed after that. */
	private readonly notifiedMeetings = new Map<string, number>();
	/** The start of each occurrence whose call was opened: whoever marks it once more is in there already. */
	private readonly openedCalls = new Map<string, string>();
	private promptHandler: MeetingPromptHandler | null = null;

	constructor(private readonly needs: MeetingNeeds) {}

	setMeetingPromptHandler(handler: MeetingPromptHandler): void {
		this.promptHandler = handler;
	}

	stop(): void {
		for (const timer of [this.nextMeetingTimer, this.meetingEndTimer, this.hold]) clearTimeout(timer);
		this.hold = undefined;
		this.activeMeeting = null;
	}

	/** Meetings that have begun may begin again. */
	forgetStarted(): void {
		this.notifiedMeetings.clear();
	}

	/** Whoever marks a meeting that runs means this one: it does now what it would have done at its start. */
	onMeetingMarked(eventId: string): void {
		this.notifiedMeetings.delete(eventId);
		this._moveTo(null, eventId);
		this.scheduleNextMeeting();
	}
	onRecordingStopped(eventId: string, isPerhaps = false): void {
		this._moveTo(isPerhaps ? PERHAPS_RECORDED : STOPPED, eventId);
	}
	/** Null: out of both. What is still to come goes, too. */
	private _moveTo(list: string | null, eventId: string | null): void {
		const { databaseManager } = this.needs;
		attempt(debugLogger, "Failed to note which meetings were stopped", () => {
			const moved = databaseManager.getActiveEvents().flatMap((event) => {
				return event.id === eventId ? occurrenceOf(event) : [];
			});
			const stays = (occurrence: string) =>
				!moved.includes(occurrence) && !isAhead(occurrence.slice(occurrence.lastIndexOf(" ") + 1));
			for (const each of [STOPPED, PERHAPS_RECORDED]) {
				const kept = [...this._listed(each).filter(stays), ...(each === list ? moved : [])];
				databaseManager.setAppMeta(each, JSON.stringify(kept.slice(-LISTED)));
			}
		});
	}
	/** It runs, and the next start of the application goes on with its recording. */
	isRecordedByItself(eventId: string): boolean {
		const { databaseManager } = this.needs;
		const event = databaseManager.getActiveEvents().find(({ id }) => id === eventId);
		if (!event || this._isIn(STOPPED, event) || this._isIn(PERHAPS_RECORDED, event)) return false;
		return resolveCaptureMode({ event, lookup: databaseManager.getCaptureMode }).mode === "auto";
	}
	private _listed(list: string): string[] {
		return JSON.parse(this.needs.databaseManager.getAppMeta(list) ?? "[]") as string[];
	}
	private _isIn(list: string, event: CalendarEvent): boolean {
		return this._listed(list).includes(occurrenceOf(event));
	}

	scheduleNextMeeting(): void {
		if (!MEETING_CAPTURE_ENABLED || this.hold) return;
		clearTimeout(this.nextMeetingTimer);
		const coming = this.needs.databaseManager.getUpcomingEvents();
		this._forgetAhead(coming);
		if (this.activeMeeting) {
			const { id } = this.activeMeeting;
			const active = coming.find((event) => event.id === id && this._hasStarted(event));
			if (!active) return this.onMeetingEnd(); // or was cancelled, or postponed
			this.activeMeeting = active; // it may have been prolonged
			this._awaitEnd(active);
		}
		const next = coming.find((event) => !this._hasStarted(event));
		if (!next) return;
		const wait = Date.parse(next.start_time) - Date.now();
		if (wait <= 0) this.onMeetingStart(next.id);
		else this.nextMeetingTimer = this._after(wait, () => this.onMeetingStart(next.id));
	}
	/** Until somebody put the clock back, these may have begun, and their recordings been stopped: they begin when it is time. */
	private _forgetAhead(coming: readonly CalendarEvent[]): void {
		const ahead = coming.filter(({ start_time }) => isAhead(start_time));
		for (const { id } of ahead) {
			this.notifiedMeetings.delete(id);
			this.openedCalls.delete(id);
		}
		if (ahead.some((event) => this._isIn(STOPPED, event) || this._isIn(PERHAPS_RECORDED, event)))
			this._moveTo(null, null);
	}
	/** Nothing begins before that, unless it goes on earlier. */
	holdBack(ms: number): void {
		clearTimeout(this.nextMeetingTimer);
		clearTimeout(this.hold);
		this.hold = this._after(ms, () => this.goOn());
	}
	get isHeldBack(): boolean {
		return this.hold !== undefined;
	}
	goOn(): void {
		clearTimeout(this.hold);
		this.hold = undefined;
		this.scheduleNextMeeting();
	}
	private _hasStarted({ id, start_time }: CalendarEvent): boolean {
		const startedAt = this.notifiedMeetings.get(id);
		return startedAt !== undefined && Date.parse(start_time) <= startedAt;
	}

	getActiveMeetingState() {
		const { databaseManager } = this.needs;
		return {
			activeMeeting: this.activeMeeting,
			activeEvents: databaseManager.getActiveEvents(),
			upcomingEvents: databaseManager.getUpcomingEvents(15),
		};
	}

	private onMeetingStart(eventId: string): void {
		const { databaseManager, broadcastToWindows } = this.needs;
		// Cancelled or moved since the timer was set.
		const event = databaseManager.getUpcomingEvents(1).find(({ id }) => id === eventId);
		if (!event) return this.scheduleNextMeeting();
		this.activeMeeting = event;
		this.notifiedMeetings.set(event.id, Math.max(Date.now(), Date.parse(event.start_time)));
		const { mode, source } = resolveCaptureMode({ event, lookup: databaseManager.getCaptureMode });
		const isWanted = shouldActOnCaptureMode(mode) && (mode === "auto" || this._mayRemind());
		const acts = isWanted && !this._isIn(STOPPED, event);
		debugLogger.info("Calendar meeting starting", { eventId: event.id, mode, source, acts }, "gcal");
		if (acts) {
			const isPerhapsRecorded = this._isIn(PERHAPS_RECORDED, event);
			if (!isPerhapsRecorded) this._openMeetingLink(event); // else its user is in the call since it began
			if (this.promptHandler) this.promptHandler(event, isPerhapsRecorded ? "prompt" : mode);
			else {
				const message = "Meeting reminder suppressed — no prompt handler wired";
				debugLogger.warn(message, { eventId: event.id }, "gcal");
			}
		}
		broadcastToWindows("gcal-meeting-starting", { event, captureMode: mode });
		this.scheduleNextMeeting();
	}

	private _awaitEnd(event: CalendarEvent): void {
		clearTimeout(this.meetingEndTimer);
		const wait = Date.parse(event.end_time) - Date.now();
		if (wait <= 0) return this.onMeetingEnd();
		this.meetingEndTimer = this._after(Math.min(wait, LONGEST_WAIT_MS), () => this._awaitEnd(event));
	}

	private _after(ms: number, run: () => void): NodeJS.Timeout {
		return setTimeout(inBackground, ms, debugLogger, "Following a calendar meeting", run);
	}

	private onMeetingEnd(): void {
		clearTimeout(this.meetingEndTimer);
		this.needs.broadcastToWindows("gcal-meeting-ended", { event: this.activeMeeting });
		this.activeMeeting = null;
		this.scheduleNextMeeting();
	}

	private _mayRemind(): boolean {
		const { notificationsEnabled, notifyCalendarReminders } = this.needs.windowManager.notificationPrefs;
		return notificationsEnabled && notifyCalendarReminders;
	}

	/** The meeting goes on without its call. */
	private _openMeetingLink(event: CalendarEvent): void {
		if (this.openedCalls.get(event.id) === event.start_time) return;
		const link = resolveMeetingLink(event);
		if (!link) return debugLogger.debug("Meeting has no openable link", { eventId: event.id }, "gcal");
		this.openedCalls.set(event.id, event.start_time);
		this.needs.openExternal(link).catch((error: unknown) => {
			const details = { eventId: event.id, error: errorMessage(error) };
			debugLogger.warn("Opening the meeting link failed", details, "gcal");
		});
	}
}
