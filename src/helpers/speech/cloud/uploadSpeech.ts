import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { type AudioFile, buildMultipartBody, type FormFields } from "#utils/speech/speechForm.ts";
import { readTranscription } from "#utils/speech/speechReply.ts";
import type { SpeechTarget } from "#utils/speech/speechTarget.ts";

/** Has a service recognise one recording. Answers its text as it came; fails with a `ServiceFailure`. */
export async function uploadSpeech(
	target: SpeechTarget,
	file: AudioFile,
	fields: FormFields,
	signal?: AbortSignal,
): Promise<string> {
	const { body, headers } = buildMultipartBody(file, fields);
	const reply = await proxyFetch(target.url, {
		method: "POST",
		headers: { ...target.headers, ...headers },
		body,
		signal,
	});
	return readTranscription(reply.status, await reply.text(), target.label);
}
