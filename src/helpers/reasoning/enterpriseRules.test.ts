import { expect, test } from "vitest";
import type { EnterpriseConfig } from "#types/reasoning.ts";
import { validateEnterpriseEndpoint } from "./enterpriseEndpoint.ts";
import { mapEnterpriseError } from "./enterpriseErrors.ts";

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

test.each([
	["https://firm.openai.azure.com", ""],
	["https://100.64.0.1", ""],
	["", ""],
	["http://firm.openai.azure.com", "HTTPS"],
	...[
		"10.0.0.5",
		"172.20.1.1",
		"0.0.0.0",
		"localhost.",
		"a.internal",
		"x.local",
		"[::]",
		"[::1]",
		"[fd00::5]",
	].map((host) => [`https://${host}`, "Private"]),
	["https://[::ffff:127.0.0.1]", "Private"],
	["https://169.254.169.254", "Private"],
])("the address %s: refused for %s", (address, reason) => {
	const check = () => validateEnterpriseEndpoint(address);
	if (reason) expect(check).toThrow(reason);
	else check();
});
