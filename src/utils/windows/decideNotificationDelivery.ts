import type { AppNotification, NotificationPreference, NotificationPreferences } from "#types/notices.ts";

export type NotificationKind = AppNotification["kind"];

interface KindRules {
	prefKey: NotificationPreference;
	/** "overlay": always a notice window of our own, which floats above calls and carries buttons. */
	policy: "contextual" | "overlay";
	/** A repeat for the same note within this time is left out. */
	coalesceMs: number;
}
export const NOTIFICATION_KINDS: Readonly<Record<NotificationKind, KindRules>> = {
	// A sweep over many notes would otherwise announce each of its brews.
	brewComplete: { prefKey: "notifyBrewComplete", policy: "contextual", coalesceMs: 10_000 },
	// Reminds of the consent of others, so each recording is announced.
	recordingStarted: { prefKey: "notifyRecordingStarted", policy: "overlay", coalesceMs: 0 },
};

/** Only this window counts: the overlay never has the focus, so nobody could ever be watching it. */
export interface ControlPanelSurface {
	exists: boolean;
	visible: boolean;
	minimized: boolean;
	focused: boolean;
}

/** The first matching line wins. Only a literal false silences: settings not known yet let a notification through. */
export function decideNotificationDelivery({
	kind,
	prefs,
	surface,
	nativeSupported = true,
}: {
	kind: string;
	prefs: Partial<NotificationPreferences> | null;
	surface: ControlPanelSurface | null;
	nativeSupported?: boolean;
}): "toast" | "native" | "overlay" | "suppressed" {
	if (!Object.hasOwn(NOTIFICATION_KINDS, kind)) return "suppressed";
	const { prefKey, policy } = NOTIFICATION_KINDS[kind as NotificationKind];
	if (prefs?.notificationsEnabled === false || prefs?.[prefKey] === false) return "suppressed";
	if (policy === "overlay") return "overlay";
	if (!surface?.exists) return nativeSupported ? "native" : "suppressed";
	if (surface.visible && !surface.minimized && surface.focused) return "toast";
	return nativeSupported ? "native" : "toast";
}
