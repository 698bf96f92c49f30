import type { AudioFile, FormFields } from "#utils/speech/speechForm.ts";
import { readTranscription, type TimedSpeech } from "#utils/speech/speechReply.ts";
import type { SpeechTarget } from "#utils/speech/speechTarget.ts";
import { postAudio } from "./postMultipart.ts";

/** Has a service recognise one recording. Answers its text as it came; fails with a `ServiceFailure`. */
export async function uploadSpeech(
	{ url, headers, label }: SpeechTarget,
	file: AudioFile,
	fields: FormFields,
	signal?: AbortSignal,
): Promise<TimedSpeech> {
	return readTranscription(await postAudio(url, file, fields, { headers, signal }), label);
}
