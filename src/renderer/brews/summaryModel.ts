/*
 * Wraps the model chosen for reading text in what a summary needs: its id, whether it can be used,
 * how much it can read, and a way to ask it. The id and `isMissing` are settled from the settings
 * passed in. `ask` doesn't go by that id: it uses the reader that withReader hands it and reads
 * the settings again at each call.
 */
import { bridge } from "#renderer/app/bridge.ts";
import { getModelContextLength } from "#renderer/catalogue/modelContextLength.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import { withReader } from "#renderer/reasoning/untilReaderIsLeft.ts";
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
			// The window of a local model comes first. If the bridge fails or knows none, the
			// length from the catalogue counts.
			const local = await bridge.getLocalModelContextWindow(id).catch(() => null);
			return local?.contextTokens ?? getModelContextLength(id);
		},
		ask,
	};
}

/**
 * The inner `signal` hides the caller's on purpose: the caller's goes to withReader, and the one
 * it hands back goes to the model call.
 */
const ask: SummaryModel["ask"] = (text, systemPrompt, signal) =>
	withReader((signal, reader) => {
		const { textAgentDisableThinking: disableThinking } = getSettings();
		const asked = { temperature: 0.3, disableThinking, purpose: "summary", systemPrompt } as const;
		// `asked` is spread last, so its temperature, purpose and prompt win over the reader's own
		// values.
		const config = { ...readerConfig(reader), ...asked };
		return reasoningService.processText(text, reader.model, null, config, signal);
	}, signal);
