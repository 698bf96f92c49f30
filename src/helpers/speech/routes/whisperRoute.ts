/*
 * Passes a recording to the local Whisper engine together with the voice detection options for its
 * context. Those are spread first, so the fields after them win if a name occurs twice.
 */
import type { SpeechRoute } from "#helpers/speech/recognise.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperManager } from "#helpers/speech/whisperManager.ts";

export interface WhisperNeeds {
	whisperManager: Pick<WhisperManager, "transcribeLocalWhisper">;
	speechSettings: Pick<SpeechSettings, "getWhisperVadOptionsForContext">;
}

export const whisperRoute =
	({ whisperManager, speechSettings }: WhisperNeeds): SpeechRoute =>
	(audio, { hearer: { model }, language, initialPrompt }, { context, isPiece, signal, onProgress }) => {
		// Also decides about `wantSegments`, which is added for a piece only while `vadEnabled` is
		// set.
		const vad = speechSettings.getWhisperVadOptionsForContext(context);
		return whisperManager.transcribeLocalWhisper(audio, {
			...vad,
			// Without VAD the engine counts from its own first speech.
			...(isPiece && vad.vadEnabled && { wantSegments: true }),
			model,
			language,
			initialPrompt,
			signal,
			onProgress,
		});
	};
