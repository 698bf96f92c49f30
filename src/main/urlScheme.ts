import { resolve } from "node:path";
import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { terminal } from "#helpers/app/terminal.ts";
import { askTool, runTool } from "#shell/processes/runTool.ts";
import type { ShellApp } from "#types/shell.ts";
import { type ReleaseChannel, WINDOW_BUILD_PREFIX } from "#utils/app/releaseChannel.ts";

const DEFAULT_OAUTH_PROTOCOL_BY_CHANNEL: Record<ReleaseChannel, string> = {
	production: "corvalen",
	staging: "corvalen-staging",
	development: "corvalen-dev",
};
const QUERY_LIMIT_MS = 3000;

/** The scheme of addresses that a browser hands back to this application. Each channel has its own. */
export function getOAuthProtocol(env: NodeJS.ProcessEnv = process.env): string {
	// The windows know only what their build was given, so that one wins.
	const built = env[`${WINDOW_BUILD_PREFIX}CORVALEN_PROTOCOL`];
	const chosen = (built || env.CORVALEN_PROTOCOL || "").trim().toLowerCase();
	return /^[a-z][a-z0-9+.-]*$/.test(chosen)
		? chosen
		: DEFAULT_OAUTH_PROTOCOL_BY_CHANNEL[resolveAppChannel(env)];
}

type App = Pick<ShellApp, "defaultApp" | "genericExecutable" | "platform" | "registerScheme">;

/** False when the system refused. Some desktops make whoever opens a new scheme their web browser too: that is undone. */
export async function registerCorvalenProtocol(protocol: string, app: App): Promise<boolean> {
	const browser = app.platform === "linux" ? await getDefaultHtmlHandler() : null;
	const isRegistered = await (app.defaultApp || app.genericExecutable
		? app.registerScheme(protocol, process.execPath, [resolve(process.argv[1] ?? ".")])
		: app.registerScheme(protocol));
	if (browser) await restoreHtmlHandlerIfChanged(browser);
	if (!isRegistered) terminal.warn(`[Auth] Failed to register ${protocol}:// protocol handler`);
	return isRegistered;
}

const getDefaultHtmlHandler = () => xdgMime("query", "default", "text/html");
async function restoreHtmlHandlerIfChanged(before: string): Promise<void> {
	const now = await getDefaultHtmlHandler();
	if (now && now !== before) await xdgMime("default", before, "text/html");
}

/** Null also on a desktop without such handlers. */
const xdgMime = (...args: string[]): Promise<string | null> =>
	askTool(runTool, "xdg-mime", args, { timeoutMs: QUERY_LIMIT_MS });
