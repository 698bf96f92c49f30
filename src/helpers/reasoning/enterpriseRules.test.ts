/*
 * Checks the two sets of rules that need no network: which advice a failure leads to, and which
 * endpoints are accepted. The tables hold the borderline cases, so a change in the order of the
 * rules or in the address checks shows up here.
 */
import { expect, test } from "vitest";
import type { EnterpriseConfig } from "#types/reasoning.ts";
import { validateEnterpriseEndpoint } from "./enterpriseEndpoint.ts";
import { mapEnterpriseError } from "./enterpriseErrors.ts";

// Some errors fit two rules on purpose. The first has both "AccessDenied" and "expired", and the
// azure one says "invalid" with status 404; in both the earlier rule has to win. The profile with
// a space must come out quoted for the shell.
test.each<[string, unknown, EnterpriseConfig, object]>([
	[
		"bedrock",
		new Error("AccessDenied: token expired"),
		{ bedrockProfile: "my firm" },
		{ copyCommand: "aws sso login --profile 'my firm'", retryable: true },
	],
	["bedrock", new Error("model not found"), {}, { message: expect.stringContaining("region us-east-1") }],
	[
		"azure",
		Object.assign(new Error("invalid"), { statusCode: 404 }),
		{},
		{ message: "Invalid API key for Azure OpenAI resource." },
	],
	["azure", Object.assign(new Error(""), { status: 429 }), {}, { retryable: true }],
	[
		"azure",
		new Error("x", { cause: Object.assign(new Error(), { code: "ENOTFOUND" }) }),
		{},
		{ message: "Cannot reach Azure endpoint. Check the endpoint URL." },
	],
	["vertex", new Error("PERMISSION_DENIED"), {}, { copyCommand: expect.stringMatching(/ --project=$/) }],
	["vertex", new Error("odd"), {}, { message: "Vertex AI error: odd" }],
	["groq", new Error("odd"), {}, { message: "odd" }],
])("%s: %s becomes advice", (provider, error, config, expected) => {
	expect(mapEnterpriseError(provider, error, config)).toMatchObject(expected);
});

test.each(["https://firm.openai.azure.com", "https://100.64.0.1", ""])(
	"the address %s is a company's",
	(address) => {
		expect(validateEnterpriseEndpoint(address)).toBeUndefined();
	},
);

// Only the first fails for its protocol. The others use HTTPS and are refused for their host, also
// when it is written with a trailing dot, as IPv6 or as IPv4 inside IPv6.
test.each([
	["http://firm.openai.azure.com", "HTTPS"],
	["https://10.0.0.5", "Private"],
	["https://172.20.1.1", "Private"],
	["https://0.0.0.0", "Private"],
	["https://localhost.", "Private"],
	["https://a.internal", "Private"],
	["https://[::]", "Private"],
	["https://[fd00::5]", "Private"],
	["https://[fe90::1]", "Private"],
	["https://[::ffff:127.0.0.1]", "Private"],
	["https://169.254.169.254", "Private"],
])("the address %s is refused", (address, reason) => {
	expect(() => validateEnterpriseEndpoint(address)).toThrow(reason);
});
