import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { getTextReader, selectTextReader } from "#renderer/settings/selectors.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { canRead, readerConfig } from "#utils/reasoning/whoReads.ts";

/** Who writes summaries. */
export interface SummaryModel {
	/** Empty where the provider chooses. */
	id: string;
	isMissing: boolean;
	/** What it can read at once; null: nobody knows. */
	contextTokens: () => Promise<number | null>;
	ask: (text: string, systemPrompt: string, signal?: AbortSignal) => Promise<string>;
}

export function findSummaryModel(settings: SettingsValues): SummaryModel {
	const { model: id } = selectTextReader(settings);
	return {
		id,
		isMissing: !canRead(selectTextReader(settings)),
		contextTokens: async () => {
			const local = await bridge.getLocalModelContextWindow(id).catch(() => null);
			return local?.contextTokens ?? getModelContextLength(id);
		},
		ask: (text, systemPrompt, signal) => {
			const reader = getTextReader(); // of this moment: who was left gets no other part
			const { textAgentDisableThinking: disableThinking } = getSettings();
			const config = { ...readerConfig(reader), temperature: 0.3, disableThinking, echoInputOnEmpty: false };
			return reasoningService.processText(text, reader.model, null, { ...config, systemPrompt }, signal);
		},
	};
}
