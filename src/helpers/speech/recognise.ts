import type { LocalTranscriptionResult } from "#types/engines.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import type { SpeechContext } from "#utils/speech/whisperVad.ts";
import type { RecognitionRoute } from "#utils/speech/whoHears.ts";
import { type AccountNeeds, accountRoute } from "./routes/accountRoute.ts";
import { type OwnKeyNeeds, ownKeyRoute } from "./routes/ownKeyRoute.ts";
import { type ParakeetNeeds, parakeetRoute } from "./routes/parakeetRoute.ts";
import { type WhisperNeeds, whisperRoute } from "./routes/whisperRoute.ts";
import { explained, type FailureNeeds } from "./speechFailure.ts";

export interface SpeechAnswer extends LocalTranscriptionResult {
	/** Who answered, for the recording's row; missing: an engine on this computer. */
	provider?: string;
	model?: string;
}
export interface SpeechWork {
	/** What is being recorded. */
	context: SpeechContext;
	/** Whoever asks has cut a long recording, and wants to know when in it something was said. */
	isPiece?: true;
	/**
	 * Nobody waits for it: right after the start, it is tried again until whoever hears it is there. Called while nobody is, and
	 * answers when to go on.
	 */
	onOffline?: (mayBeBack: Promise<unknown>) => Promise<void>;
	signal?: AbortSignal;
	/** Long recordings go in pieces. */
	onProgress?: (done: number, total: number) => void;
}
export type SpeechRoute = (
	audio: Uint8Array,
	choice: SpeechChoice,
	work: SpeechWork,
) => Promise<SpeechAnswer>;
export type Recognise = SpeechRoute;

/** The one way from sound to words in the main process: one file for each route, and nobody else chooses an engine. */
export function createRecognise(
	needs: WhisperNeeds & ParakeetNeeds & FailureNeeds & AccountNeeds & OwnKeyNeeds,
): Recognise {
	const routes: Record<RecognitionRoute, SpeechRoute> = {
		whisper: explained("whisper", needs, whisperRoute(needs)),
		parakeet: explained("parakeet", needs, parakeetRoute(needs)),
		account: accountRoute(needs),
		ownKey: ownKeyRoute(needs),
	};
	return (audio, choice, work) => routes[choice.hearer.route](audio, choice, work);
}
