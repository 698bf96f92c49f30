import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { untilReaderIsChosen, untilReaderIsLeft } from "#renderer/reasoning/untilReaderIsLeft.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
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
		ask,
	};
}

/** Of whoever is chosen at this moment. When they are left before their answer, the next one is asked. */
async function ask(text: string, systemPrompt: string, signal?: AbortSignal): Promise<string> {
	const following = untilReaderIsLeft(signal);
	const { reader } = following;
	const { textAgentDisableThinking: disableThinking } = getSettings();
	const asked = { temperature: 0.3, disableThinking, echoInputOnEmpty: false, systemPrompt };
	const config = { ...readerConfig(reader), ...asked };
	try {
		return await reasoningService.processText(text, reader.model, null, config, following.signal);
	} catch (error) {
		if (signal?.aborted || !following.isLeft()) throw error;
	} finally {
		following.stop();
	}
	await untilReaderIsChosen();
	signal?.throwIfAborted();
	return ask(text, systemPrompt, signal);
}
