import { readRuntimeEnv } from "#helpers/app/configuration/runtimeEnv.ts";
import type { Shell } from "#types/shell.ts";
import { configurationValue } from "#utils/app/releaseChannel.ts";

const DEVELOPMENT_SCRIPTS = "'unsafe-eval' 'unsafe-inline' ";

/** What pages may load and reach. Recording code comes as a blob; people choose the servers of their models themselves. */
const contentSecurityPolicy = (isDevelopment: boolean): string =>
	[
		"default-src 'self'",
		`script-src 'self' ${isDevelopment ? DEVELOPMENT_SCRIPTS : ""}blob:`,
		"style-src 'self' 'unsafe-inline'",
		"img-src 'self' data: blob:",
		"font-src 'self' data:",
		"connect-src 'self' http://127.0.0.1:* http://localhost:* ws://127.0.0.1:* ws://localhost:* https: wss:",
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
	const cloud = configurationValue({ ...readRuntimeEnv(app.appPath), ...env }, "CORVALEN_API_URL");
	const patterns = ["http://localhost:3000/*", "http://127.0.0.1:3000/*"];
	if (URL.canParse(cloud)) patterns.push(`https://${new URL(cloud).host}/*`);
	// The cloud only answers pages of its own origin.
	session.rewriteRequestHeaders(patterns, ({ url, headers }) =>
		URL.canParse(url) ? { ...headers, Origin: new URL(url).origin } : headers,
	);
	session.setContentSecurityPolicy(contentSecurityPolicy(env.NODE_ENV === "development" || !app.packaged));
}
