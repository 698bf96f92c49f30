import type { LocalTranscriptionOptions, LocalTranscriptionResult } from "#types/engines.ts";
import type { RecognitionRoute } from "#utils/dictation/chooseRoute.ts";
import type { SpeechContext } from "#utils/speech/whisperVad.ts";
import { type ParakeetNeeds, parakeetRoute } from "./routes/parakeetRoute.ts";
import { type WhisperNeeds, whisperRoute } from "./routes/whisperRoute.ts";
import { explained, type FailureNeeds } from "./speechFailure.ts";

/** Who recognises, and what helps it. Every route takes from it what it knows. */
export interface SpeechChoice extends LocalTranscriptionOptions {
	route: RecognitionRoute;
}
export interface SpeechWork {
	/** What is being recorded. */
	context: SpeechContext;
	signal?: AbortSignal;
	/** Long recordings go in pieces. */
	onProgress?: (done: number, total: number) => void;
}
export type SpeechRoute = (
	audio: Uint8Array,
	choice: SpeechChoice,
	work: SpeechWork,
) => Promise<LocalTranscriptionResult>;
export type Recognise = SpeechRoute;

const refuse: SpeechRoute = async () => {
	throw new Error("Only speech models on this computer can do this so far. Please choose one in Settings.");
};

/** The one way from sound to words in the main process: one file for each route, and nobody else chooses an engine. */
export function createRecognise(needs: WhisperNeeds & ParakeetNeeds & FailureNeeds): Recognise {
	const routes: Record<RecognitionRoute, SpeechRoute> = {
		whisper: explained("whisper", needs, whisperRoute(needs)),
		parakeet: explained("parakeet", needs, parakeetRoute(needs)),
		account: refuse,
		ownKey: refuse,
	};
	return (audio, choice, work) => routes[choice.route](audio, choice, work);
}
