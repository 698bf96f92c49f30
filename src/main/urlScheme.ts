import { execFileSync } from "node:child_process";
import { resolve } from "node:path";
import { resolveAppChannel } from "#helpers/app/appChannel.ts";
import { childEnvironment } from "#helpers/app/processes/processUtils.ts";
import { terminal } from "#helpers/app/terminal.ts";
import type { ShellApp } from "#types/shell.ts";
import { configurationValue, type ReleaseChannel } from "#utils/app/releaseChannel.ts";

const DEFAULT_OAUTH_PROTOCOL_BY_CHANNEL: Record<ReleaseChannel, string> = {
	production: "corvalen",
	staging: "corvalen-staging",
	development: "corvalen-dev",
};
const QUERY_LIMIT_MS = 3000;

/** The scheme of addresses that a browser hands back to this application. Each channel has its own. */
export function getOAuthProtocol(env: NodeJS.ProcessEnv = process.env): string {
	const chosen = configurationValue(env, "CORVALEN_PROTOCOL").trim().toLowerCase();
	return /^[a-z][a-z0-9+.-]*$/.test(chosen)
		? chosen
		: DEFAULT_OAUTH_PROTOCOL_BY_CHANNEL[resolveAppChannel(env)];
}

type App = Pick<ShellApp, "defaultApp" | "genericExecutable" | "platform" | "registerScheme">;

/** False when the system refused. Some desktops make whoever opens a new scheme their web browser too: that is undone. */
export function registerCorvalenProtocol(protocol: string, app: App): boolean {
	const browser = app.platform === "linux" ? getDefaultHtmlHandler() : null;
	const isRegistered =
		app.defaultApp || app.genericExecutable
			? app.registerScheme(protocol, process.execPath, [resolve(process.argv[1] ?? ".")])
			: app.registerScheme(protocol);
	if (browser) restoreHtmlHandlerIfChanged(browser);
	if (!isRegistered) terminal.warn(`[Auth] Failed to register ${protocol}:// protocol handler`);
	return isRegistered;
}

function getDefaultHtmlHandler(): string | null {
	return xdgMime("query", "default", "text/html") || null;
}
function restoreHtmlHandlerIfChanged(before: string): void {
	const now = getDefaultHtmlHandler();
	if (now && now !== before) xdgMime("default", before, "text/html");
}

function xdgMime(...args: string[]): string {
	try {
		return execFileSync("xdg-mime", args, {
			encoding: "utf8",
			env: childEnvironment(),
			stdio: ["ignore", "pipe", "ignore"],
			timeout: QUERY_LIMIT_MS,
		}).trim();
	} catch {
		return ""; // this desktop has no such handlers
	}
}
