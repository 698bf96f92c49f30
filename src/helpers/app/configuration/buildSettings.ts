/*
 * Collects the build's addresses from the environment, two of them through the account helpers,
 * and turns each unset variable into an empty string, so callers need no undefined check.
 */
import { getHostedAuthKey, getHostedAuthUrl } from "#helpers/account/cloudAddresses.ts";
import type { BuildSettings } from "#types/buildSettings.ts";

export const readBuildSettings = (env: NodeJS.ProcessEnv): BuildSettings => ({
	authUrl: getHostedAuthUrl(env),
	authKey: getHostedAuthKey(env),
	productUrl: env.PRODUCT_URL ?? "",
	termsUrl: env.TERMS_URL ?? "",
	privacyUrl: env.PRIVACY_URL ?? "",
	docsUrl: env.DOCS_URL ?? "",
	communityUrl: env.COMMUNITY_URL ?? "",
	issuesUrl: env.ISSUES_URL ?? "",
	supportEmail: env.SUPPORT_EMAIL ?? "",
});
