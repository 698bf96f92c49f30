import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { BY_ACCOUNT, byService, onThisComputer } from "#utils/speech/whoHears.ts";

/** What a recording was made for: whoever takes it up after a crash asks the same engine. */
export function captureChoice(options: BatchTranscriptionOptions): SpeechChoice {
	const { provider, mode, cloudProvider, cloudModel, cloudBaseUrl, language, initialPrompt } = options;
	const elsewhere = () =>
		mode === "orvasi" ? BY_ACCOUNT : byService(cloudProvider, cloudModel, cloudBaseUrl);
	const hearer =
		provider === "local" ? onThisComputer(options.localProvider, options.localModel) : elsewhere();
	return { hearer, language, initialPrompt };
}
