import type { AudioFile, FormFields } from "#utils/speech/speechForm.ts";
import { isNobodyThere, type SpeechReply } from "#utils/speech/speechReply.ts";
import type { SpeechTarget } from "#utils/speech/speechTarget.ts";
import { postAudio } from "./postMultipart.ts";

/** It hears everything as English unless it is told to find out; others refuse a language called "auto". */
const WHISPER_CPP = "whisper.cpp";
/** Where nobody else listens. A proxy before it hides its name. */
const ITS_PLACE = /\/inference$/i;

/** Where each server takes recordings and what it is, by the first place where it is looked for. Until the next start. */
const known = new Map<string, { url: string; isWhisperCpp: boolean }>();

/** Has a server of one's own recognise a recording, wherever it listens at the address that was typed. */
export async function askOwnServer(
	{ url: usual, otherUrls = [], headers }: SpeechTarget,
	file: AudioFile,
	fields: FormFields,
	signal?: AbortSignal,
): Promise<SpeechReply> {
	const last = known.get(usual);
	let isWhisperCpp = last?.isWhisperCpp ?? false;
	const isDetecting = !fields.some(([name]) => name.startsWith("language"));
	const ask = async (url: string): Promise<SpeechReply> => {
		const isTold = isDetecting && (isWhisperCpp || ITS_PLACE.test(url));
		const hints: FormFields = isTold ? [...fields, ["language", "auto"]] : fields;
		const reply = await postAudio(url, file, hints, { headers, signal });
		isWhisperCpp = reply.server === WHISPER_CPP;
		const isHeardAsEnglish = isDetecting && isWhisperCpp && !isTold && reply.status === 200;
		return isHeardAsEnglish ? ask(url) : reply;
	};
	let refusal: SpeechReply | undefined;
	for (const url of new Set([last?.url ?? usual, usual, ...otherUrls])) {
		const reply = await ask(url);
		if (!isNobodyThere(reply)) {
			known.set(usual, { url, isWhisperCpp });
			return reply;
		}
		refusal ??= reply;
	}
	return refusal!;
}
