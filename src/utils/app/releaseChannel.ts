export type ReleaseChannel = "development" | "staging" | "production";
const VALID_CHANNELS: ReadonlySet<string> = new Set<ReleaseChannel>(["development", "staging", "production"]);

export type Environment = Record<string, string | undefined>;

/** Under this prefix the build of the window bundle exposes configuration keys to the windows. */
export const WINDOW_BUILD_PREFIX = "VITE_";

/** A configuration key under its plain name, else as the window build spells it. */
export const configurationValue = (values: Environment, name: string): string =>
	values[name] || values[WINDOW_BUILD_PREFIX + name] || "";

export function parseChannel(value: unknown): ReleaseChannel | null {
	const name = typeof value === "string" ? value.trim().toLowerCase() : "";
	return VALID_CHANNELS.has(name) ? (name as ReleaseChannel) : null;
}
