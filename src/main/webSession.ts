import { DEV_SERVER_URL } from "#helpers/app/devServerManager.ts";
import type { Shell } from "#types/shell.ts";

const DEVELOPMENT_SCRIPTS = "'unsafe-eval' 'unsafe-inline' ";

/** What pages may load. They reach other places through the main process alone; recording code comes as a blob. */
const contentSecurityPolicy = (isDevelopment: boolean, hasLivePages: boolean): string =>
	[
		"default-src 'self'",
		`script-src 'self' ${isDevelopment ? DEVELOPMENT_SCRIPTS : ""}blob:`,
		"style-src 'self' 'unsafe-inline'",
		"img-src 'self' data: blob:",
		"font-src 'self' data:",
		`connect-src 'self'${hasLivePages ? ` ${DEV_SERVER_URL.replace("http", "ws")}` : ""}`,
		"media-src 'self' blob:",
		"worker-src 'self' blob:",
		"object-src 'none'",
		"base-uri 'self'",
		"frame-src 'none'",
	].join("; ");

/** Before the first window. */
export function prepareWebSession(
	{ app, session }: Pick<Shell, "app" | "session">,
	env: NodeJS.ProcessEnv = process.env,
): void {
	const hasLivePages = env.NODE_ENV === "development";
	session.setContentSecurityPolicy(contentSecurityPolicy(hasLivePages || !app.packaged, hasLivePages));
}
