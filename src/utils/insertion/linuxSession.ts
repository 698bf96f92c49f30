/** What kind of session the user sits in front of. All desktop flags are false outside Wayland. */
export interface LinuxSessionInfo {
	isWayland: boolean;
	xwaylandAvailable: boolean;
	isGnome: boolean;
	isKde: boolean;
	/** A compositor that lets ordinary programs type, through `wtype`. */
	isWlroots: boolean;
	isHyprland: boolean;
}

const WLROOTS_DESKTOPS = ["sway", "hyprland", "wayfire", "river", "dwl", "labwc", "cage"];

export function getLinuxSessionInfo(env: Record<string, string | undefined>): LinuxSessionInfo {
	const isWayland = env.XDG_SESSION_TYPE?.toLowerCase() === "wayland" || Boolean(env.WAYLAND_DISPLAY);
	const names = [env.XDG_CURRENT_DESKTOP, env.XDG_SESSION_DESKTOP, env.DESKTOP_SESSION];
	const desktop = names.filter(Boolean).join(":").toLowerCase();
	const isHyprland = isWayland && Boolean(env.HYPRLAND_INSTANCE_SIGNATURE);
	return {
		isWayland,
		xwaylandAvailable: isWayland && Boolean(env.DISPLAY),
		isGnome: isWayland && desktop.includes("gnome"),
		isKde: isWayland && desktop.includes("kde"),
		isWlroots:
			isHyprland ||
			(isWayland && (Boolean(env.SWAYSOCK) || WLROOTS_DESKTOPS.some((name) => desktop.includes(name)))),
		isHyprland,
	};
}
