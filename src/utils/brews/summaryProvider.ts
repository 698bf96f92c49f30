import { isProvider } from "#config/providers.ts";
import type { NoteFormattingPreferences } from "#types/settings.ts";

/** Only who has chosen nothing else: a local model or an own key never ends in the cloud. */
function isOrvasiCloud({ provider = "", mode, cloudMode, isSignedIn }: NoteFormattingPreferences): boolean {
	if (isProvider(provider) && provider !== "orvasi") return false;
	return isSignedIn === true && (mode || "providers") === "providers" && (cloudMode || "orvasi") === "orvasi";
}

/** Who writes the summaries. */
export function resolveSummaryProvider(preferences: NoteFormattingPreferences): string {
	const { mode, provider = "" } = preferences;
	if (isOrvasiCloud(preferences)) return "orvasi";
	if (mode === "local" || provider === "local") return "local";
	if (mode === "self-hosted" || provider === "lan") return "lan";
	return provider || (mode === "enterprise" ? "bedrock" : "openai");
}

/** Whether anybody can be asked: some choose the model themselves. */
export const summaryHasModel = (preferences: NoteFormattingPreferences): boolean =>
	Boolean(preferences.model?.trim()) || ["orvasi", "lan"].includes(resolveSummaryProvider(preferences));
