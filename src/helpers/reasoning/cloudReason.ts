/*
 * Posts the text with its options to the cloud and reports the outcome as a result. A missing
 * address or token ends it before any request. From the request on, whatever is thrown is caught
 * and becomes a failed result, so callers look at `success` and, for an answer without words, at
 * the code `EMPTY_RESPONSE`.
 */
import { z } from "zod";
import { findCloudRefusal } from "#helpers/account/cloudRequest.ts";
import type { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { CloudReasonAnswer, CloudReasonOptions } from "#types/reasoning.ts";
import type { Result } from "#types/result.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";

/**
 * A field of the wrong type, null included, reads as absent and doesn't spoil the rest:
 * `{"text":"Hi","model":5}` still gives "Hi".
 */
const optional = z.string().optional().catch(undefined);
const replySchema = z.object({
	success: z.boolean().optional().catch(undefined),
	text: optional,
	model: optional,
	provider: optional,
	promptMode: optional,
	matchType: optional,
	error: optional,
});

export interface CloudCall {
	getApiUrl: () => string;
	/** Of the account that is signed in. */
	getToken: () => string | null;
	/** Names this run of the application. */
	sessionId: string;
	version: string;
	/** Other work than a dictation. Without a limit, a model that is caught in a loop writes on and on. */
	task?: { scope: "noteFormatting"; maxTokens: number };
	fetch: typeof proxyFetch;
	log: Log;
}
const scope = "cloud-api";
const DISABLED = { success: false, error: "Cloud reasoning is disabled." } as const;

/** Has the maker's cloud tidy up or answer what was said. An empty answer is a failure: it would erase the words. */
export async function cloudReason(
	text: string,
	options: CloudReasonOptions,
	call: CloudCall,
): Promise<Result<CloudReasonAnswer>> {
	const { log } = call;
	const url = call.getApiUrl();
	if (!url) return DISABLED;
	const token = call.getToken();
	if (!token) return { success: false, error: "Not authenticated" };
	const { model, agentName } = options;
	const asked = { model: model || "(default)", agentName: agentName || "(none)", length: text.length };
	log.debug("Cloud reason request", asked, scope);
	try {
		const reply = await call.fetch(`${url}/api/reason`, {
			method: "POST",
			headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
			body: JSON.stringify(requestOf(text, options, call)),
		});
		// Comes before the general check of the status, so that the caller gets this refusal as it
		// is and not just a message.
		const refusal = findCloudRefusal(reply);
		if (refusal) return refusal;
		if (!reply.ok) {
			// A body that is no JSON becomes null, which the schema rejects; `said` is then
			// undefined and the status makes the message.
			const said = replySchema.safeParse(await reply.json().catch(() => null)).data;
			throw new Error(said?.error || `API error: ${reply.status}`);
		}
		const { success, text: answer = "", error, ...about } = replySchema.parse(await reply.json());
		log.debug("Cloud reason response", { ...about, length: answer.length }, scope);
		// Only an explicit `false` counts against the answer; a reply without `success` passes if
		// it has words. Blanks alone don't count as words, but an answer that passes is returned
		// untrimmed.
		if (success !== false && answer.trim()) return { success: true, text: answer, ...about };
		log.warn("Cloud reason returned no text", { ...about, success }, scope);
		const reason = error || "Cloud reasoning returned an empty response";
		return { success: false, error: reason, code: "EMPTY_RESPONSE" };
	} catch (error) {
		const message = errorMessage(error);
		// The address is asked for again because it may have gone while the request was under way;
		// that is reported as disabled and not logged as an error.
		if (!call.getApiUrl() || message.includes("not configured")) return DISABLED;
		log.error("Cloud reasoning error:", message, scope);
		return { success: false, error: message };
	}
}

/** Only what the cloud knows; what has no value is left out. */
function requestOf(
	text: string,
	options: CloudReasonOptions,
	{ sessionId, version, task }: CloudCall,
): object {
	// Null becomes undefined, and `JSON.stringify` leaves undefined fields out. A 0 or an empty
	// string among these options is still sent, while an empty `model` or `agentName` is dropped
	// below.
	const known = KNOWN_OPTIONS.map((name) => [name, options[name] ?? undefined]);
	return {
		text,
		...Object.fromEntries(known),
		...task,
		model: options.model || undefined,
		agentName: options.agentName || undefined,
		sessionId,
		clientType: "desktop",
		appVersion: version,
		clientVersion: version,
	};
}
/**
 * Besides `model` and `agentName`, an option reaches the cloud only if it is listed here.
 * `satisfies` makes a misspelt name a type error.
 */
const KNOWN_OPTIONS = [
	"customDictionary",
	"customPrompt",
	"systemPrompt",
	"language",
	"locale",
	"sttProvider",
	"sttModel",
	"sttProcessingMs",
	"sttWordCount",
	"sttLanguage",
	"audioDurationMs",
	"audioSizeBytes",
	"audioFormat",
	"clientTotalMs",
] as const satisfies (keyof CloudReasonOptions)[];
