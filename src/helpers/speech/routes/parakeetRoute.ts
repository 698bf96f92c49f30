/*
 * Passes a recording and the chosen model to the local Parakeet engine; language, prompt, context
 * and `isPiece` are not handed on.
 */
import type { ParakeetManager } from "#helpers/speech/parakeetManager.ts";
import type { SpeechRoute } from "#helpers/speech/recognise.ts";

export interface ParakeetNeeds {
	parakeetManager: Pick<ParakeetManager, "transcribeLocalParakeet">;
}

export const parakeetRoute =
	({ parakeetManager }: ParakeetNeeds): SpeechRoute =>
	(audio, { hearer: { model } }, { signal, onProgress }) =>
		parakeetManager.transcribeLocalParakeet(audio, { model, signal, onProgress });
