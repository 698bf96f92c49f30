import { openAiHints } from "./openAiHints.ts";
import type { SpeechTarget } from "./speechTarget.ts";

/** Those without a value are left out. */
export type FormFields = [name: string, value: string | undefined][];
export interface AudioFile {
	bytes: Uint8Array;
	name: string;
	mime: string;
}
export interface Multipart {
	body: Uint8Array<ArrayBuffer>;
	boundary: string;
	headers: Record<string, string>;
}

/** As browsers write it: a name can't end its line. */
const quoted = (name: string) => name.replaceAll('"', "%22").replaceAll("\r", "%0D").replaceAll("\n", "%0A");

/** The recording first, then the fields in their order. */
export function buildMultipartBody({ bytes, name, mime }: AudioFile, fields: FormFields): Multipart {
	const boundary = `----Corvalen${Date.now()}`;
	const part = (about: string) => `--${boundary}\r\nContent-Disposition: form-data; ${about}\r\n`;
	const encode = (text: string) => new TextEncoder().encode(text);
	const head = encode(`${part(`name="file"; filename="${quoted(name)}"`)}Content-Type: ${mime}\r\n\r\n`);
	const rest = fields.flatMap(([field, value]) =>
		value === undefined ? [] : [`${part(`name="${field}"`)}\r\n${value}\r\n`],
	);
	const tail = encode(`\r\n${rest.join("")}--${boundary}--\r\n`);
	const body = new Uint8Array(head.length + bytes.length + tail.length);
	body.set(head);
	body.set(bytes, head.length);
	body.set(tail, head.length + bytes.length);
	return { body, boundary, headers: { "Content-Type": `multipart/form-data; boundary=${boundary}` } };
}

export interface SpeechHints {
	/** A base code such as "en"; absent: detected. */
	language?: string;
	/** The custom dictionary. */
	prompt?: string;
	/** Somebody waits for the words. */
	isDictation?: boolean;
	/** It is a piece of a conversation, whose other side speaks in between. */
	isPiece?: boolean;
}
/** OpenAI writes their answers down as they come. */
const STREAMED = /^gpt-4o-(mini-transcribe|transcribe$|transcribe-diarize$)/;
/** They say when each sentence was spoken, if they are asked. */
const TIMED = /^whisper-/;
const MAX_BIAS_WORDS = 100;

/** What a transcription service is told beside the recording. */
export function speechFields(
	{ provider, model }: SpeechTarget,
	{ language, prompt, isDictation, isPiece }: SpeechHints,
): FormFields {
	const isMistral = provider === "mistral";
	const isStreamed = isDictation && provider === "openai" && STREAMED.test(model);
	const isTimed = isPiece && ["openai", "groq"].includes(provider) && TIMED.test(model);
	const hints = Object.entries(openAiHints(model, { language, prompt: isMistral ? "" : prompt }));
	return [
		["model", model],
		...hints.flatMap(
			([name, value]): FormFields =>
				typeof value === "string" ? [[name, value]] : value.map((each) => [`${name}[]`, each]),
		),
		...(isMistral ? biasWords(prompt) : []).map((word): [string, string] => ["context_bias", word]),
		["stream", isStreamed ? "true" : undefined],
		["response_format", isTimed ? "verbose_json" : undefined],
	];
}

/** Mistral takes single words. */
const biasWords = (prompt = ""): string[] =>
	prompt
		.split(/[,\s]+/)
		.filter(Boolean)
		.slice(0, MAX_BIAS_WORDS);
