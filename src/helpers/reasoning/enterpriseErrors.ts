/*
 * Turns a failure of a cloud provider into a message and, where there is one, a next step for the
 * user. Each provider has a list of rules built from the current settings, so that advice can name
 * the region, profile or project. mapEnterpriseError goes through the list from the top and
 * returns the advice of the first rule that fits by text, status or kind of network failure. The
 * rule without words closes each list and passes the original text on behind a prefix.
 */
import type { EnterpriseConfig } from "#types/reasoning.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";

/** What went wrong, and what the user can do about it. */
export interface EnterpriseErrorInfo {
	message: string;
	action?: string;
	/** For the terminal. */
	copyCommand?: string;
	/** The same request may work later. */
	retryable?: boolean;
}
/**
 * One match is enough: the words, the status or, where isNetwork is set, a network failure. A rule
 * with a status or isNetwork needs words too, because one without them ends the search.
 */
interface Rule {
	/** In the words of the failure; none: whatever is left. */
	words?: RegExp;
	status?: number;
	isNetwork?: true;
	info: EnterpriseErrorInfo;
}

/** The first line that fits holds. */
const RULES: Record<string, (config: EnterpriseConfig) => Rule[]> = {
	// The order matters: "AccessDenied: token expired" fits the first two rules, and a new sign-in
	// is the advice that has to win.
	bedrock: ({ bedrockProfile, bedrockRegion }) => {
		// The same fallback as in createClient, so the message names the region that was really
		// asked. Change both together.
		const region = bedrockRegion || "us-east-1";
		return [
			{
				words: /ExpiredToken|expired/,
				info: {
					message: "AWS SSO session expired.",
					action: "Run the command below in your terminal to re-authenticate:",
					copyCommand: `aws sso login --profile ${quote(bedrockProfile || "default")}`,
					retryable: true,
				},
			},
			{
				words: /AccessDenied/,
				info: {
					message: `Model access not enabled. Enable it in the AWS Bedrock console for region ${region}.`,
					action: "Open the AWS Bedrock console and request model access.",
				},
			},
			{
				words: /ValidationException|not found/,
				info: {
					message: `Model not found in region ${region}. Check the model ID format.`,
					action: "Bedrock model IDs look like: anthropic.claude-sonnet-4-20250514-v1:0",
				},
			},
			{
				words: /UnrecognizedClient|InvalidSignature/,
				info: { message: "Invalid AWS credentials. Check your access key ID and secret." },
			},
			{
				words: /Throttling|TooManyRequests/,
				info: { message: "Rate limited by AWS Bedrock. Wait a moment and retry.", retryable: true },
			},
			{ info: { message: "AWS Bedrock error: " } },
		];
	},
	// Words come before status only by the order of the rules: "invalid" with status 404 already
	// fits the first rule and is reported as a bad key.
	azure: () => [
		{
			status: 401,
			words: /Unauthorized|invalid/,
			info: { message: "Invalid API key for Azure OpenAI resource." },
		},
		{
			status: 404,
			words: /DeploymentNotFound|not found/,
			info: {
				message: "Deployment not found. Verify the deployment name in Azure portal.",
				action: "Check Azure OpenAI Studio → Deployments for the correct name.",
			},
		},
		{
			status: 429,
			words: /TooManyRequests|rate/,
			info: { message: "Azure OpenAI rate limit reached. Wait or increase quota.", retryable: true },
		},
		{
			isNetwork: true,
			words: /fetch failed/,
			info: {
				message: "Cannot reach Azure endpoint. Check the endpoint URL.",
				action: "Ensure the URL looks like: https://yourresource.openai.azure.com",
			},
		},
		{
			words: /content_filter|ContentFilter/,
			info: { message: "Content was filtered by Azure content safety. Adjust safety settings if needed." },
		},
		{ info: { message: "Azure OpenAI error: " } },
	],
	// These rules look for 403 and 404 in the text, not in the error's status. Without a project
	// the command ends in a bare "--project=".
	vertex: ({ vertexProject = "" }) => [
		{
			words: /UNAUTHENTICATED|Could not load the default credentials/,
			info: {
				message: "GCP credentials not found.",
				action: "Run the command below in your terminal:",
				copyCommand: "gcloud auth application-default login",
				retryable: true,
			},
		},
		{
			words: /PERMISSION_DENIED|403/,
			info: {
				message: "Vertex AI API not enabled or insufficient permissions.",
				action: "Enable the API in GCP Console.",
				copyCommand: `gcloud services enable aiplatform.googleapis.com --project=${quote(vertexProject)}`,
			},
		},
		{
			words: /NOT_FOUND|404/,
			info: {
				message: `Model not found in project ${vertexProject}.`,
				action: "Check the model ID and ensure it's available in your region.",
			},
		},
		{
			words: /RESOURCE_EXHAUSTED|quota/,
			info: { message: "Vertex AI quota exceeded. Check your quota in GCP Console.", retryable: true },
		},
		{ words: /INVALID_ARGUMENT/, info: { message: "Invalid Vertex AI API key or argument." } },
		{ info: { message: "Vertex AI error: " } },
	],
};

/**
 * Doesn't throw for a provider it has no rules for, but returns the failure's own text without
 * advice.
 */
export function mapEnterpriseError(
	provider: string,
	error: unknown,
	config: EnterpriseConfig = {},
): EnterpriseErrorInfo {
	// An error with an empty message is described by its code, or else by its string form, so the
	// last rule has something to show.
	const text = errorMessage(error) || errorCode(error) || String(error);
	// A plain lookup would also find inherited members: for a provider called "constructor" it
	// would return a function that is no list of rules.
	const rules = Object.hasOwn(RULES, provider) ? RULES[provider]?.(config) : undefined;
	if (!rules) return { message: text };
	const status = statusOf(error);
	for (const { words, status: wanted, isNetwork, info } of rules) {
		// Here the message is only a beginning: "Vertex AI error: " and "odd" become "Vertex AI
		// error: odd".
		if (!words) return { message: info.message + text };
		// Without the check for undefined, a rule that names no status would fit every error that
		// has none.
		const isIt = words.test(text) || (wanted !== undefined && status === wanted);
		if (isIt || (isNetwork && isNetworkError(error))) return info;
	}
	return { message: text };
}

/**
 * Takes status first and statusCode when that is missing or zero. The result can also be false,
 * which equals no wanted number.
 */
function statusOf(error: unknown): unknown {
	if (!(error instanceof Object)) return undefined;
	return ("status" in error && error.status) || ("statusCode" in error && error.statusCode);
}

/**
 * Failed certificate checks are in here too: to the user they also mean that the endpoint can't be
 * reached. The type allows undefined so that an error without a code can be looked up and simply
 * isn't found.
 */
const NETWORK_CODES: ReadonlySet<string | undefined> = new Set([
	"ENOTFOUND",
	"ECONNREFUSED",
	"ECONNRESET",
	"UND_ERR_SOCKET",
	"ETIMEDOUT",
	"UND_ERR_CONNECT_TIMEOUT",
	"CERT_HAS_EXPIRED",
	"UNABLE_TO_VERIFY_LEAF_SIGNATURE",
	"DEPTH_ZERO_SELF_SIGNED_CERT",
]);
/**
 * fetch reports a general error and puts the real one into its cause, so the code is looked for in
 * both, one level deep. Timeouts and aborts are known by name.
 */
const isNetworkError = (error: unknown): boolean =>
	error instanceof Error &&
	(NETWORK_CODES.has(errorCode(error)) ||
		NETWORK_CODES.has(errorCode(error.cause)) ||
		["TimeoutError", "AbortError"].includes(error.name));

/** For a shell line that people copy. */
const quote = (value: string): string =>
	/^[\w.-]*$/.test(value) ? value : `'${value.replaceAll("'", String.raw`'\''`)}'`;
