import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { noteFormattingPreferences } from "#renderer/settings/mainPreferences.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { resolveSummaryProvider, summaryHasModel } from "#utils/brews/summaryProvider.ts";
import { roleKey } from "#utils/settings/inferenceScopes.ts";

/** Who writes summaries, by the settings for them: no other role's provider ever hears of a note. */
export interface SummaryModel {
	/** Empty where the provider chooses. */
	id: string;
	isMissing: boolean;
	/** What it can read at once; null: nobody knows. */
	contextTokens: () => Promise<number | null>;
	ask: (text: string, systemPrompt: string) => Promise<string>;
}

export function findSummaryModel(settings: SettingsValues): SummaryModel {
	const preferences = noteFormattingPreferences(settings);
	const { model = "", serverScope = "noteFormatting", cloudBaseUrl, remoteUrl } = preferences;
	const id = model.trim();
	const config: ReasoningConfig = {
		provider: resolveSummaryProvider(preferences),
		temperature: 0.3,
		disableThinking: preferences.disableThinking,
		echoInputOnEmpty: false,
	};
	if (config.provider === "lan") config.lanUrl = remoteUrl ?? "";
	if (config.provider === "custom") config.baseUrl = cloudBaseUrl ?? "";
	if (config.provider === "lan" || config.provider === "custom") {
		config.customApiKey = settings[roleKey(serverScope, "customApiKey")];
	}
	return {
		id,
		isMissing: !summaryHasModel(preferences),
		contextTokens: async () => {
			const local = await bridge.getLocalModelContextWindow(id).catch(() => null);
			return local?.contextTokens ?? getModelContextLength(id);
		},
		ask: (text, systemPrompt) => reasoningService.processText(text, id, null, { ...config, systemPrompt }),
	};
}
