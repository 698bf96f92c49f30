import type { SlackAuthMode } from "./slackAuthMode.ts";

/**
 * "disconnect": the token is dead. "clear-target": the destination is gone. "retry": worth one more try after
 * `retryAfterMs`.
 */
export type SlackFailure = { ok: false; code: string; i18nKey: string } & (
	| { action: "none" | "disconnect" | "clear-target" }
	| { action: "retry"; retryAfterMs: number }
);
export type SlackErrorVerdict = { ok: true } | SlackFailure;

interface SlackReply {
	body: { ok?: unknown; error?: unknown } | null;
	status: number;
	headers: Pick<Headers, "get">;
	authMode: SlackAuthMode | null;
}
const FATAL_AUTH_ERRORS = [
	"invalid_auth",
	"token_revoked",
	"token_expired",
	"account_inactive",
	"not_authed",
];
const DEFAULT_WAIT_MS = 60_000;
const textKey = (name: string) => `integrations.slack.errors.${name}`;

export const NETWORK_FAILURE: SlackFailure = {
	ok: false,
	code: "network_error",
	i18nKey: textKey("network"),
	action: "retry",
	retryAfterMs: 5000,
};
/** A message was sent, and may have arrived: sent again by itself, it would stand there twice. */
export const UNANSWERED: SlackFailure = {
	ok: false,
	code: "no_answer",
	i18nKey: textKey("unanswered"),
	action: "none",
};

/** Slack answers most failures with status 200, so the body decides first. The first matching line wins. */
export function classifySlackError({ body, status, headers, authMode }: SlackReply): SlackErrorVerdict {
	if (body?.ok === true) return { ok: true };
	const code = typeof body?.error === "string" && body.error ? body.error : `http_${status}`;
	const isUser = authMode === "user";
	const fail = (name: string, action: "none" | "disconnect" | "clear-target" = "none"): SlackFailure => ({
		ok: false,
		code,
		i18nKey: textKey(name),
		action,
	});
	const retry = (name: string, retryCode = code): SlackFailure => ({
		ok: false,
		code: retryCode,
		i18nKey: textKey(name),
		action: "retry",
		retryAfterMs: readWait(headers.get("retry-after")),
	});
	if (status === 429 || code === "ratelimited" || code === "rate_limited")
		return retry("ratelimited", "ratelimited");
	if (FATAL_AUTH_ERRORS.includes(code)) return fail("invalidAuth", "disconnect");
	if (code === "channel_not_found" || code === "is_archived") return fail("channelNotFound", "clear-target");
	if (code === "not_in_channel") return fail(isUser ? "notInChannelUser" : "notInChannel");
	if (code === "missing_scope" || code === "no_permission")
		return fail(isUser ? "missingScopeUser" : "missingScope");
	return status >= 500 ? retry("serverError") : fail("generic");
}

function readWait(seconds: string | null): number {
	const [digits] = /^\s*\d+/.exec(seconds ?? "") ?? [];
	return digits ? Number(digits) * 1000 : DEFAULT_WAIT_MS;
}
