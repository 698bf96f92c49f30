/*
 * Shows desktop notifications through the notification server on the session bus. Two signal
 * handlers are registered once and serve all notifications; `show` files each click handler in
 * `clicks` under the id that the server gave. A click looks the handler up by that id, and closing
 * from either side removes it.
 */
import { Variant } from "@jellybrick/dbus-next";
import type { ShellNotifications } from "#types/shell.ts";
import type { SessionBus } from "./sessionBus.ts";

const NAME = "org.freedesktop.Notifications";
const SERVER = { destination: NAME, path: "/org/freedesktop/Notifications", interface: NAME };

interface NotificationDeps {
	platform: string;
	bus: SessionBus;
	appName: string;
	/** The desktop entry, under which the system groups notifications and keeps their settings. */
	desktopEntry: () => string;
}

export function createNotifications({
	platform,
	bus,
	appName,
	desktopEntry,
}: NotificationDeps): ShellNotifications {
	const clicks = new Map<number, () => void>();
	// Ids without an entry are ignored, such as those of notifications shown without `onClick`.
	bus.onSignal({ sender: NAME, interface: NAME, member: "ActionInvoked" }, ([id]) =>
		clicks.get(Number(id))?.(),
	);
	bus.onSignal({ sender: NAME, interface: NAME, member: "NotificationClosed" }, ([id]) => {
		clicks.delete(Number(id));
	});
	const capabilities = async () => {
		const [list] = await bus.call({ ...SERVER, member: "GetCapabilities" });
		return Array.isArray(list) ? list : [];
	};
	return {
		isSupported: async () => {
			if (platform !== "linux") return false;
			return capabilities().then(
				() => true,
				() => false, // nobody shows notifications on this desktop
			);
		},
		show: async ({ title, body, onClick }) => {
			// A server without markup would show "&amp;" as it stands, so the body is escaped only
			// where markup is read.
			const text = (await capabilities()).includes("body-markup") ? escapeMarkup(body) : body;
			const hints = {
				"desktop-entry": new Variant("s", desktopEntry().replace(/\.desktop$/, "")),
				urgency: new Variant("y", 1),
			};
			// Actions go in pairs of key and label; "default" is the one that a click on the
			// notification itself invokes.
			const actions = onClick ? ["default", ""] : [];
			// The 0 replaces no earlier notification, and -1 leaves the duration to the server.
			const [answer] = await bus.call({
				...SERVER,
				member: "Notify",
				signature: "susssasa{sv}i",
				body: [appName, 0, "", title, text, actions, hints, -1],
			});
			const id = Number(answer);
			if (onClick) clicks.set(id, onClick);
			return {
				close: () => {
					// Removed before the server is asked, so that a click arriving meanwhile does
					// nothing.
					clicks.delete(id);
					// Rejects when the user was faster.
					bus.call({ ...SERVER, member: "CloseNotification", signature: "u", body: [id] }).catch(() => {});
				},
			};
		},
	};
}

/**
 * The ampersand goes first; otherwise "<" would become "&lt;" and then "&amp;lt;".
 */
const escapeMarkup = (text: string): string =>
	text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
