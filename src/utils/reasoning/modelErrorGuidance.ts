import { isPrivateHost } from "#utils/app/secureEndpoint.ts";
import { isContextOverflowError } from "./contextBudget.ts";

export type ModelErrorKind =
	| "address.missing"
	| "address.insecure"
	| "address.login"
	| "address.ofProvider"
	| "address.notFound"
	| "server.unreached"
	| "server.loading"
	| "server.untrusted"
	| "noModel"
	| "noAnswer"
	| "missingKey"
	| "invalidKey"
	| "quotaExceeded"
	| "rateLimited"
	| "modelNotFound"
	| "modelNotDownloaded"
	| "contextOverflow"
	| "localEngineMissing"
	| "localEngineFailed"
	| "localEngineRefused"
	| "overloaded"
	| "timeout"
	| "network";

/** A failed call to a model, as it reached the window. */
export interface ModelErrorInput {
	code?: string | null;
	status?: number | null;
	statusCode?: number | null;
	message?: string | null;
}
export interface ModelErrorGuidance {
	kind: ModelErrorKind;
	/** Another model, a key or a download mends it. */
	canFixInSetup: boolean;
	/** What the provider said itself; may be empty. */
	detail: string;
}

/** Other parts of the interface speak of these. */
const OWNED_CODES = ["NO_SPEECH_DETECTED", "AUTH_EXPIRED", "AUTH_REQUIRED", "OFFLINE", "NETWORK_ERROR"];
const OWNED_MESSAGE = /^\s*cancell?ed\s*$|authentication expired|session expired|sign in again/i;

const KIND_OF_CODE: Record<string, ModelErrorKind> = {
	noAddress: "address.missing",
	insecureAddress: "address.insecure",
	loginInAddress: "address.login",
	providerAddress: "address.ofProvider",
	API_KEY_MISSING: "missingKey",
	INVALID_KEY: "invalidKey",
	MODEL_NOT_AVAILABLE: "modelNotFound",
	MODEL_NOT_FOUND: "modelNotFound",
	MODEL_NOT_DOWNLOADED: "modelNotDownloaded",
	model_not_found: "modelNotDownloaded", // the speech engines' word for a missing file
	whisper_not_found: "localEngineFailed",
	LLAMASERVER_NOT_FOUND: "localEngineMissing",
	SERVER_ERROR: "overloaded",
	TIMEOUT: "timeout",
	NETWORK: "network",
};

const NEVER = { test: () => false };
/** How Node tells of a connection that failed, up to the host. */
const UNREACHED =
	/(?:E(?:CONNREFUSED|CONNRESET|HOSTUNREACH|NETUNREACH|TIMEDOUT|NOTFOUND|AI_AGAIN)|attempted address(?:es)?:) ([\w.:-]+?)(?::\d+)?(?=[\s,)]|$)/;
/** Only a server of one's own lies in one's own network. */
const isServerUnreached = (message: string): boolean => {
	const host = UNREACHED.exec(message)?.[1];
	return host !== undefined && isPrivateHost(host);
};

/** The first line that fits wins: providers send 429 for an empty account, and engines fail with words of the network. */
const KINDS: readonly [
	ModelErrorKind,
	isStatus: (status: number, message: string) => boolean,
	Pick<RegExp, "test">,
][] = [
	["noModel", () => false, /no (?:ai |reasoning )?model (?:is )?(?:selected|configured|assigned)/i],
	["noAnswer", () => false, /returned (?:(?:an )?empty response|no completion)|reached token limit/i],
	[
		"missingKey",
		() => false,
		/api key (?:is )?(?:not configured|not set|missing|required)|missing api key|no api key|set your api key/i,
	],
	// Both before what is said of money: some add where to pay for more.
	["contextOverflow", () => false, { test: isContextOverflowError }],
	["rateLimited", () => false, /\b(?:try again|retry) in \d/i],
	[
		"quotaExceeded",
		(status) => status === 402,
		/insufficient[_ ]quota|exceeded your current quota|quota exceeded|out of credits?|credit balance|insufficient (?:credits|balance|funds)|billing|payment required|resource[_ ]exhausted/i,
	],
	[
		"modelNotDownloaded",
		() => false,
		/not downloaded|model file (?:is )?(?:not found|missing)|please download|download it (?:first|from settings)/i,
	],
	[
		"invalidKey",
		(status) => status === 401 || status === 403,
		// The first ones are about a key with a sign that no key has, as of one that was copied shortened: "sk-…1234".
		/bytestring|iso-8859-1|invalid character in header|invalid[_ ]?(?:x-)?api[_ -]?key|incorrect api key|api key (?:is )?(?:invalid|not valid|expired)|api_key_invalid|unauthori[sz]ed|authentication (?:failed|error)|permission[_ ]denied|forbidden/i,
	],
	["rateLimited", (status) => status === 429, /rate[_ ]?limit|too many requests/i],
	[
		"modelNotFound",
		(status, message) => status === 404 && /model/i.test(message),
		/model[^.\r\n]{0,60}?\b(?:not found|does not exist|not available|not supported|deprecated|decommissioned|no longer)|no such model|unknown model|invalid model|model_not_found|no endpoints found/i,
	],
	["address.notFound", (status) => status === 404, NEVER],
	["localEngineMissing", () => false, /llama-server binary not found/i],
	// One that answers is still running.
	["localEngineRefused", () => false, /(?:llama|whisper)[- ]?server returned status [45]\d\d\b(?!.*memory)/i],
	[
		"localEngineFailed",
		() => false,
		/(?:llama|whisper)[- ]?server|local whisper failed|parakeet failed|sherpa|out of memory|\boom\b|failed to load model|sidecar/i,
	],
	["server.untrusted", () => false, /certificate/i],
	["server.unreached", () => false, { test: isServerUnreached }],
	["server.loading", () => false, /loading model/i],
	[
		"timeout",
		(status) => status === 408 || status === 504,
		/time ?out|timed ?out|etimedout|deadline exceeded/i,
	],
	[
		"overloaded",
		(status) => status >= 500,
		/overloaded|service unavailable|bad gateway|server error|temporarily unavailable|capacity/i,
	],
	[
		"network",
		() => false,
		/enotfound|econnrefused|econnreset|eai_again|fetch failed|failed to fetch|network (?:request failed|error)|socket hang up|other side closed|failed to process successful response|response stream ended/i,
	],
];
const NOT_MENDED_BY_SETUP: readonly ModelErrorKind[] = ["overloaded", "timeout", "network", "server.loading"];

const isErrorStatus = (value: number): boolean => value >= 400 && value <= 599;
export function extractStatus({ status, statusCode, message }: ModelErrorInput): number | null {
	const given = status ?? statusCode;
	if (typeof given === "number" && isErrorStatus(given)) return given;
	const written = /\b(?:status(?: *code)?|error|http) *[:=]? *([45]\d\d)\b/i.exec(message ?? "");
	return written ? Number(written[1]) : null;
}

const MAX_DETAIL_CHARS = 280;
function messageInJson(text: string): string | undefined {
	const start = text.indexOf("{");
	if (start < 0) return undefined;
	try {
		const record = JSON.parse(text.slice(start)) as Record<string, unknown>;
		const { error, message, detail, error_description } = record;
		const inner = error instanceof Object && "message" in error ? error.message : undefined;
		const found = [error, inner, message, detail, error_description].find(
			(value) => typeof value === "string",
		);
		return found as string | undefined;
	} catch {
		return undefined;
	}
}
/** The provider's own words, without what was wrapped around them on the way. */
export function extractProviderDetail(message: string | null | undefined): string {
	const text = (message ?? "").trim();
	const detail = (messageInJson(text) ?? text)
		.trim()
		.replace(
			/^(?:transcription failed|all chunks failed to transcribe|local whisper failed|parakeet failed|error)\s*:\s*/i,
			"",
		)
		.replace(/^[\w .-]{0,30}?\bapi error\s*:?\s*\d{3}\s*/i, "")
		.trim();
	return detail.length > MAX_DETAIL_CHARS ? `${detail.slice(0, MAX_DETAIL_CHARS - 1)}…` : detail;
}

/** What went wrong with a model, as far as a user can act on it; null for anything else. */
export function getModelErrorGuidance(error: ModelErrorInput): ModelErrorGuidance | null {
	const code = error.code ?? "";
	const message = error.message ?? "";
	if (OWNED_CODES.includes(code) || OWNED_MESSAGE.test(message)) return null;
	const status = extractStatus(error);
	const isOf = ([, isStatus, words]: (typeof KINDS)[number]) =>
		(status !== null && isStatus(status, message)) || words.test(message);
	const kind = Object.hasOwn(KIND_OF_CODE, code) ? KIND_OF_CODE[code] : KINDS.find(isOf)?.[0];
	if (!kind) return null;
	const canFixInSetup = !NOT_MENDED_BY_SETUP.includes(kind);
	return { kind, canFixInSetup, detail: extractProviderDetail(message) };
}
