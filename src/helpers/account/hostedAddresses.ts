/** The maker's hosted functions, which work whether or not its cloud is on. Empty: this build has none. */
export function getFunctionsUrl(env: NodeJS.ProcessEnv = process.env): string {
	const project = (env.SUPABASE_URL || env.VITE_SUPABASE_URL || "").replace(/\/+$/, "");
	return project && `${project}/functions/v1`;
}

/** Public: it names the application to Slack. */
export const getSlackClientId = (env: NodeJS.ProcessEnv = process.env): string =>
	env.SLACK_CLIENT_ID || env.VITE_SLACK_CLIENT_ID || "";
