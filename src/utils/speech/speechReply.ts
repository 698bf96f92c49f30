import { errorMessage } from "#utils/lib/errorMessage.ts";
import { readRetryAfter } from "#utils/reasoning/serverFailure.ts";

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
	label = "",
	retryAfter: string | null = null,
): ServiceFailure =>
	new ServiceFailure(status, `${label} API Error: ${status} ${text}`.trim(), readRetryAfter(retryAfter));

/** The text of an answer in OpenAI's form. Some servers report a failure as a success. */
export function readTranscription(
	status: number,
	body: string,
	label?: string,
	retryAfter?: string | null,
): string {
	if (status < 200 || status > 299) throw serviceFailure(status, body, label, retryAfter);
	try {
		const { text } = JSON.parse(body) as { text?: unknown };
		if (typeof text === "string") return text;
		throw new Error(`there is no text in it: ${body.slice(0, SHOWN)}`);
	} catch (error) {
		throw new Error(`Failed to parse API response: ${errorMessage(error)}`);
	}
}
