import type { TimedText } from "#types/engines.ts";
import type { HeardSpeech } from "#types/speech.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { readErrorText, recordOf } from "#utils/reasoning/providerWire.ts";
import { readRetryAfter } from "#utils/reasoning/serverFailure.ts";
import { joinLines } from "./joinTexts.ts";
import { longestAnswer } from "./speechModel.ts";
import type { SpeechTarget } from "./speechTarget.ts";

/** A service that was reached and refused. */
export class ServiceFailure extends Error {
	readonly code: string | undefined;
	constructor(
		readonly status: number,
		message: string,
		/** What it asks for before the next try. */
		readonly pauseMs = 0,
	) {
		super(message);
		this.code = status >= 500 ? "SERVER_ERROR" : CODES[status];
	}
}
/** Of an answer that nobody understands. */
const SHOWN = 200;
const CODES: Record<number, string> = { 401: "INVALID_KEY", 429: "RATE_LIMITED" };

export const serviceFailure = (
	status: number,
	text: string,
	label: string,
	retryAfter: string | null = null,
): ServiceFailure =>
	new ServiceFailure(status, `${label} API Error: ${status} ${text}`.trim(), readRetryAfter(retryAfter));

/** What a service has answered, still unread. */
export interface SpeechReply {
	status: number;
	text: string;
	type?: string | null;
	retryAfter?: string | null;
	/** What it calls itself. */
	server?: string | null;
}
/**
 * Nobody takes recordings at this place: a gateway refuses places that it doesn't know as it refuses a wrong key, or shows a
 * page for people. A model that is missing is refused in the same way, but named.
 */
export const isNobodyThere = ({ status, text }: SpeechReply): boolean =>
	[401, 403, 405].includes(status) ||
	(status === 404 && !/model/i.test(text)) ||
	(status === 200 && text.trimStart().startsWith("<"));

export type TimedSpeech = HeardSpeech & { segments?: TimedText[] };
const isTimed = (segment: Partial<TimedText> | null): segment is TimedText =>
	typeof segment?.text === "string" && Number.isFinite(segment.start);

/** The text of an answer in OpenAI's form. Some servers report a failure as a success. */
export function readTranscription(
	{ status, text: body, type, retryAfter }: SpeechReply,
	{ label, model }: Pick<SpeechTarget, "label" | "model">,
): TimedSpeech {
	if (status < 200 || status > 299) throw serviceFailure(status, body, label, retryAfter);
	if (type?.includes("text/event-stream")) return readTranscriptionStream(body, model);
	try {
		const { text, segments, usage } = JSON.parse(body) as Record<string, unknown>;
		const timed = Array.isArray(segments) ? segments.filter(isTimed) : [];
		if (typeof text === "string")
			return { text: joinLines(text), ...(timed.length > 0 && { segments: timed }), ...cutBy(model, usage) };
		throw new Error(`there is no text in it: ${body.slice(0, SHOWN)}`);
	} catch (error) {
		throw new Error(`Failed to parse API response: ${errorMessage(error)}`);
	}
}

/** Nothing else tells that the end of what was said is missing. */
const cutBy = (model: string, usage: unknown): Pick<HeardSpeech, "incomplete"> =>
	Number(recordOf(usage).output_tokens) >= longestAnswer(model) ? { incomplete: true } : {};

/** An answer that was sent while the service still wrote it. Who doesn't say that it has ended was cut off. */
function readTranscriptionStream(body: string, model: string): HeardSpeech {
	let collected = "";
	let final: string | undefined;
	let used: unknown;
	let refusal = "";
	for (const line of body.split("\n")) {
		const data = /^data:(.*)/.exec(line.trim())?.[1]?.trim();
		if (data === undefined) continue;
		if (data === "[DONE]") {
			if (!refusal) final ??= collected;
			continue;
		}
		const { type, delta, text, usage, ...others } = parseEvent(data);
		used = usage ?? used;
		refusal ||= readErrorText(others);
		if (type === "transcript.text.delta" && typeof delta === "string") collected += delta;
		if (type === "transcript.text.segment" && typeof text === "string") collected += text;
		if (type === "transcript.text.done" && typeof text === "string") final = text;
	}
	if (final !== undefined) return { text: joinLines(final), ...cutBy(model, used) };
	if (collected) return { text: joinLines(collected), incomplete: true };
	throw new Error(refusal || "The response stream ended early"); // it isn't silence
}

function parseEvent(data: string): Record<string, unknown> {
	try {
		const event: unknown = JSON.parse(data);
		return event instanceof Object ? (event as Record<string, unknown>) : {};
	} catch {
		return {};
	}
}
