import type { SpeechRoute } from "#helpers/speech/recognise.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";

export interface WhisperNeeds {
	whisperManager: Pick<WhisperManager, "transcribeLocalWhisper">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
}

export const whisperRoute =
	({ whisperManager, speechSettings }: WhisperNeeds): SpeechRoute =>
	(audio, { model, language, initialPrompt }, { context, signal, onProgress }) =>
		whisperManager.transcribeLocalWhisper(audio, {
			...speechSettings.getWhisperVadOptionsForContext(context),
			model,
			language,
			initialPrompt,
			signal,
			onProgress,
		});
