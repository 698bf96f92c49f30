/**
 * Reads session type and desktop from the environment it is given; desktop names are compared in
 * lower case, so "ubuntu:GNOME" counts as GNOME, and an unset name matches none.
 */
type Environment = NodeJS.ProcessEnv;

const desktopName = (env: Environment) => (env.XDG_CURRENT_DESKTOP ?? "").toLowerCase();

export const isWayland = (env: Environment): boolean => env.XDG_SESSION_TYPE === "wayland";
export const isGnome = (env: Environment): boolean => /gnome|ubuntu|unity/.test(desktopName(env));
export const isKDE = (env: Environment): boolean => desktopName(env).includes("kde");
export const isHyprland = (env: Environment): boolean =>
	Boolean(env.HYPRLAND_INSTANCE_SIGNATURE) || desktopName(env).includes("hyprland");
