import type { BuildSettings } from "#types/buildSettings.ts";

export const readBuildSettings = (env: NodeJS.ProcessEnv): BuildSettings => ({
	authUrl: env.SUPABASE_URL || env.VITE_SUPABASE_URL || "",
	authKey: env.SUPABASE_ANON_KEY || env.VITE_SUPABASE_ANON_KEY || "",
	productUrl: env.PRODUCT_URL ?? "",
	termsUrl: env.TERMS_URL ?? "",
	privacyUrl: env.PRIVACY_URL ?? "",
	docsUrl: env.DOCS_URL ?? "",
	communityUrl: env.COMMUNITY_URL ?? "",
	issuesUrl: env.ISSUES_URL ?? "",
	supportEmail: env.SUPPORT_EMAIL ?? "",
});
