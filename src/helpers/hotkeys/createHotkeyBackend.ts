/*
 * Finds the desktop service that can hold global hotkeys. The table is tried in order: a desktop
 * must match the environment, and its backend must then also answer init() with true. One that
 * matches but does not answer is passed over, and null is left when none does.
 */
import type { Log } from "#utils/lib/log.ts";
import { GnomeShortcutManager } from "./backends/gnomeShortcutManager.ts";
import type { HotkeyBackend } from "./backends/hotkeyBackend.ts";
import { HyprlandShortcutManager } from "./backends/hyprlandShortcutManager.ts";
import { KDEShortcutManager } from "./backends/kdeShortcutManager.ts";
import { isGnome, isHyprland, isKDE, isWayland } from "./desktopSession.ts";

interface Desktop {
	isThisOne: (env: NodeJS.ProcessEnv) => boolean;
	create: (env: NodeJS.ProcessEnv, log: Log) => HotkeyBackend & { init(): Promise<boolean> };
}
/** The first that is there and answers wins. */
const DESKTOPS: Desktop[] = [
	{ isThisOne: isGnome, create: (env, log) => new GnomeShortcutManager(env, log) },
	{
		// Hyprland is taken only in a Wayland session; GNOME and KDE are matched by desktop name
		// whatever the session type.
		isThisOne: (env) => isWayland(env) && isHyprland(env),
		create: (env, log) => new HyprlandShortcutManager(env, log),
	},
	{ isThisOne: isKDE, create: (env, log) => new KDEShortcutManager(env, log) },
];

/** What holds hotkeys on this Linux desktop; null where programs take global shortcuts themselves. */
export async function createHotkeyBackend(env: NodeJS.ProcessEnv, log: Log): Promise<HotkeyBackend | null> {
	for (const { isThisOne, create } of DESKTOPS) {
		if (!isThisOne(env)) continue;
		const backend = create(env, log);
		const isThere = await backend.init();
		// Logged before the decision, so that a desktop that was recognised but did not answer
		// shows up too.
		log.info("Hotkeys through the desktop", { desktop: backend.name, isThere }, "hotkey");
		if (isThere) return backend;
	}
	return null;
}
