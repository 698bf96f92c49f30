/*
 * Posts a recording and its fields as a multipart form through `proxyFetch`. `postAudio` hands
 * back status, text and three headers without judging them; `postMultipart` builds on it and
 * parses the text.
 */
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { type AudioFile, buildMultipartBody, type FormFields } from "#utils/speech/speechForm.ts";
import type { SpeechReply } from "#utils/speech/speechReply.ts";

interface PostOptions {
	headers?: Record<string, string>;
	signal?: AbortSignal;
}

/** Sends a recording, and reads the answer as the text that it is. */
export async function postAudio(
	url: string,
	file: AudioFile,
	fields: FormFields,
	{ headers, signal }: PostOptions,
): Promise<SpeechReply> {
	const form = buildMultipartBody(file, fields);
	// The form's headers come last and win over a caller's of the same name, since they have to
	// fit the body.
	const init = { method: "POST", headers: { ...headers, ...form.headers }, body: form.body, signal };
	const reply = await proxyFetch(url, init);
	const [type, retryAfter, server] = ["content-type", "retry-after", "server"].map((name) =>
		reply.headers.get(name),
	);
	return { status: reply.status, text: await reply.text(), type, retryAfter, server };
}

/** For services whose refusals are JSON, too. */
export async function postMultipart(
	...request: Parameters<typeof postAudio>
): Promise<{ status: number; reply: unknown }> {
	const { status, text } = await postAudio(...request);
	try {
		return { status, reply: JSON.parse(text) as unknown };
	} catch {
		// The status is not consulted: an HTML page sent with a 502 ends here, too.
		throw new Error(`Invalid JSON response: ${text.slice(0, 200)}`);
	}
}
