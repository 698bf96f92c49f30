import { configurationValue as read } from "#utils/app/releaseChannel.ts";

type Env = NodeJS.ProcessEnv;
const withoutSlash = (address: string): string => address.replace(/\/+$/, "");

/** Where the maker's cloud is. Empty: it is off, which is no error. */
export const getApiUrl = (env: Env = process.env): string => withoutSlash(read(env, "CORVALEN_API_URL"));

/** The hosted project with accounts, tables and functions, and its public key. */
export const getHostedAuthUrl = (env: Env = process.env): string => withoutSlash(read(env, "SUPABASE_URL"));
export const getHostedAuthKey = (env: Env = process.env): string => read(env, "SUPABASE_ANON_KEY");

/** The maker's hosted functions, which work whether or not its cloud is on. */
export function getFunctionsUrl(env: Env = process.env): string {
	const project = getHostedAuthUrl(env);
	return project && `${project}/functions/v1`;
}

/** Public: it names the application to Slack. */
export const getSlackClientId = (env: Env = process.env): string => read(env, "SLACK_CLIENT_ID");
