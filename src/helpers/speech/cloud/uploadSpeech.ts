import type { AudioFile, FormFields } from "#utils/speech/speechForm.ts";
import { readTranscription, type SpeechReply, type TimedSpeech } from "#utils/speech/speechReply.ts";
import type { SpeechTarget } from "#utils/speech/speechTarget.ts";
import { askOwnServer } from "./askOwnServer.ts";
import { postAudio } from "./postMultipart.ts";

/** What is said of a recording that can't be read; by some servers as of a fault of their own. */
const UNREADABLE: readonly number[] = [400, 415, 422, 500];

/**
 * Has a service recognise one recording, in the first of its forms that it can read. Answers its text as it came; fails with
 * a `ServiceFailure`.
 */
export async function uploadSpeech(
	target: SpeechTarget,
	forms: readonly (() => Promise<AudioFile>)[],
	fields: FormFields,
	signal?: AbortSignal,
): Promise<TimedSpeech> {
	let reply: SpeechReply | undefined;
	let loss: unknown;
	for (const form of forms) {
		const file = await form().catch((error: unknown) => void (loss = error));
		if (!file) continue;
		reply =
			target.provider === "custom"
				? await askOwnServer(target, file, fields, signal)
				: await postAudio(target.url, file, fields, { headers: target.headers, signal });
		if (!UNREADABLE.includes(reply.status)) break;
	}
	if (loss && (!reply || signal?.aborted)) throw loss;
	return readTranscription(reply!, target);
}
