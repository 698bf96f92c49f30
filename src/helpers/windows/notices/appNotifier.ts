/*
 * Chooses how a notification reaches the user and delivers it that way. The two specific methods
 * supply wording and data; notify then weighs the preferences and the control panel's state, drops
 * repeats and takes one route, with the system's notification as the way out when a toast can't be
 * sent. The outcome is returned as a word, so callers need no error handling. The only state kept
 * is the time of the last attempt for each kind and note, and a click on a system notification
 * leads back to the control panel.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { ConsentNoticePlan, RecordingNoticeData } from "#types/notices.ts";
import type { ShellNotifications } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	decideNotificationDelivery,
	NOTIFICATION_KINDS,
	type NotificationKind,
} from "#utils/windows/decideNotificationDelivery.ts";

/**
 * The size at which old entries are cleared out, not a hard limit: recent ones stay even above it.
 */
const REMEMBERED_DELIVERIES = 200;

interface NotifierNeeds {
	windowManager: Pick<
		WindowManager,
		| "notificationPrefs"
		| "getControlPanelSurface"
		| "sendToControlPanel"
		| "createControlPanelWindow"
		| "showRecordingNotice"
	>;
	notifications: ShellNotifications;
	log?: Pick<Log, "debug" | "info" | "error">;
	now?: () => number;
}
/**
 * Each route uses its own part: the system's notification takes title and body, the toast kind and
 * params, the notice window overlayData.
 */
interface NotificationRequest {
	kind: NotificationKind;
	title: string;
	body: string;
	/** Placeholders of the toast's own text. */
	params?: Record<string, string>;
	noteId?: number | null;
	folderId?: number | null;
	overlayData?: Partial<RecordingNoticeData>;
}

/** Where every notification starts: it becomes a toast, one of the system's own, or a notice window, by what the user is looking at. */
export class AppNotifier {
	/** When each kind was last delivered for each note. */
	private readonly delivered = new Map<string, number>();
	private readonly log: NonNullable<NotifierNeeds["log"]>;
	private readonly now: () => number;

	constructor(private readonly needs: NotifierNeeds) {
		this.log = needs.log ?? debugLogger;
		// A monotonic clock in milliseconds, so setting the computer's time doesn't disturb the
		// distance between two deliveries.
		this.now = needs.now ?? (() => performance.now());
	}

	notifyBrewComplete(brew: {
		noteId: number;
		noteTitle?: string | null;
		actionName?: string | null;
		folderId?: number | null;
	}) {
		// An empty string gets the fallback just like null. The same values fill the body here and
		// the toast's text in the control panel.
		const params = {
			action: brew.actionName || i18nMain.t("notifications.brewComplete.fallbackAction"),
			note: brew.noteTitle || i18nMain.t("notes.list.untitledNote"),
		};
		return this.notify({
			kind: "brewComplete",
			title: i18nMain.t("notifications.brewComplete.title"),
			body: i18nMain.t("notifications.brewComplete.body", params),
			params,
			noteId: brew.noteId,
			folderId: brew.folderId ?? null,
		});
	}

	notifyRecordingStarted(recording: {
		noteId: number | null;
		noteTitle: string | null;
		systemAudioActive: boolean;
		consentNotice: ConsentNoticePlan | null;
		liveCall?: boolean;
	}) {
		// The note's id travels separately, as it also serves to recognise repeats; the rest goes
		// to the notice window.
		const { noteId, ...overlayData } = recording;
		return this.notify({
			kind: "recordingStarted",
			title: i18nMain.t("recordingNotice.title"),
			body: recording.systemAudioActive
				? i18nMain.t("recordingNotice.bodyWithSystemAudio")
				: i18nMain.t("recordingNotice.bodyMicOnly"),
			noteId,
			overlayData,
		});
	}

	/** Never rejects. */
	async notify(
		request: NotificationRequest,
	): Promise<"toast" | "native" | "overlay" | "suppressed" | "error"> {
		const { kind, title, body, params = {}, noteId = null, folderId = null, overlayData } = request;
		const { windowManager, notifications } = this.needs;
		// Preferences and surface are read at each call, so the second decision sees what changed
		// during the wait.
		const decide = (nativeSupported: boolean) =>
			decideNotificationDelivery({
				kind,
				prefs: windowManager.notificationPrefs,
				surface: windowManager.getControlPanelSurface(),
				nativeSupported,
			});
		try {
			// The system is asked only when it matters: a recording that ends at once must find its notice open.
			let delivery = decide(true);
			if (delivery === "native" && !(await notifications.isSupported())) delivery = decide(false);
			// The order matters: _isRepeat also records the attempt, and a suppressed notification
			// must not hold back the next one.
			if (delivery === "suppressed" || this._isRepeat(kind, noteId)) {
				this.log.debug("Notification suppressed", { kind, noteId });
				return "suppressed";
			}
			if (delivery === "overlay") {
				// Nothing is awaited on the way here, so the notice is requested before the caller
				// gets its promise. "overlay" doesn't wait for the window to be finished.
				const show = () => windowManager.showRecordingNotice({ ...overlayData, noteId });
				inBackground(this.log, "The recording notice", show);
				return "overlay";
			}
			const toast = { kind, noteId, folderId, params };
			// If the panel can't take the toast, the code goes on to the system's notification.
			if (delivery === "toast" && windowManager.sendToControlPanel("app-notification", toast)) return "toast";
			// Needed here too, since the toast route arrives without having asked.
			if (!(await notifications.isSupported())) {
				this.log.info("Native notifications unsupported, notification dropped", { kind });
				return "suppressed";
			}
			// Without a note there is nothing to open, so the notification gets no click handler.
			await notifications.show({
				title,
				body,
				...(noteId !== null && { onClick: () => this._openNote(noteId, folderId) }),
			});
			return "native";
		} catch (error) {
			this.log.error("Failed to deliver notification", error);
			return "error";
		}
	}

	/** A delivery counts from when it is tried. */
	private _isRepeat(kind: NotificationKind, noteId: number | null): boolean {
		const { coalesceMs } = NOTIFICATION_KINDS[kind];
		// Zero switches the check off for a kind, and nothing is remembered for it.
		if (coalesceMs === 0) return false;
		const now = this.now();
		// With 10000 ms, a delivery at 0 blocks one at 9999 but not one at 10000.
		const isRecent = (time: number | undefined) => time !== undefined && now - time < coalesceMs;
		// Gives keys such as "brewComplete:7"; notifications without a note share one key per
		// kind.
		const key = `${kind}:${noteId ?? "none"}`;
		if (isRecent(this.delivered.get(key))) return true;
		// Reached only by an attempt that may go ahead, so a stream of repeats can't extend its
		// own silence.
		this.delivered.set(key, now);
		if (this.delivered.size > REMEMBERED_DELIVERIES) {
			// A Map allows entries to be deleted while it is iterated.
			for (const [other, time] of this.delivered) if (!isRecent(time)) this.delivered.delete(other);
		}
		return false;
	}

	private _openNote(noteId: number, folderId: number | null): void {
		const { windowManager } = this.needs;
		inBackground(this.log, "Opening the note of a notification", async () => {
			// The window comes first, because after a click the panel may no longer exist and the
			// message would have no receiver.
			await windowManager.createControlPanelWindow();
			windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId });
		});
	}
}
