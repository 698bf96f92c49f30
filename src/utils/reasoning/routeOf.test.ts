import { expect, test } from "vitest";
import { buildApiUrl, ensureV1Suffix, normalizeBaseUrl } from "./baseUrl.ts";
import { type RouteChoice, routeOf } from "./routeOf.ts";

const keys: Record<string, string> = { openai: "sk-openai", groq: "your_groq_api_key_here", gemini: " g " };
const choice: RouteChoice = { provider: "openai", ownKey: "mine", keyOf: (provider) => keys[provider] };
const server = "http://192.168.1.5:9000/v1/chat/completions";

test.each<[string, Partial<RouteChoice>, unknown]>([
	[
		"a provider keeps its own address and key",
		{ ownAddress: server },
		["https://api.openai.com/v1", "sk-openai"],
	],
	["blanks around a key", { provider: "gemini" }, ["https://generativelanguage.googleapis.com/v1beta", "g"]],
	["a key that is a template's text", { provider: "groq" }, "noKey"],
	[
		"a server of one's own",
		{ provider: "custom", ownAddress: server },
		["http://192.168.1.5:9000/v1", "mine"],
	],
	[
		"one without a key",
		{ provider: "lan", ownAddress: "http://nas.local", ownKey: "" },
		["http://nas.local", ""],
	],
	["no address", { provider: "custom", ownAddress: " " }, "noAddress"],
	["half an address", { provider: "custom", ownAddress: "localhost:11434" }, "noAddress"],
	[
		"a public server in the clear",
		{ provider: "custom", ownAddress: "http://example.org" },
		"insecureAddress",
	],
	["a password", { provider: "custom", ownAddress: "https://ada:secret@example.org" }, "loginInAddress"],
	[
		"a provider's host",
		{ provider: "custom", ownAddress: "https://api.groq.com/openai/v1" },
		"providerAddress",
	],
	[
		"the host of a service that is offered for speech alone",
		{ provider: "custom", ownAddress: "https://api.mistral.ai/v1" },
		["https://api.mistral.ai/v1", "mine"],
	],
	["nobody", { provider: "toString" }, "unknownProvider"],
])("%s", (_case, change, expected) => {
	const route = routeOf({ ...choice, ...change });
	expect(typeof route === "string" ? route : [route.base, route.key]).toEqual(expected);
});

test("addresses as people type them", () => {
	const typed = [
		"https://a.b/V1/RESPONSES/",
		"https://a.b/api/chat/completions",
		"https://a.b/models/chat/completions",
	];
	expect(typed.map(normalizeBaseUrl)).toEqual(["https://a.b/v1", "https://a.b/api", "https://a.b"]);
	expect([buildApiUrl("", "models"), buildApiUrl("https://a.b/", "/x")]).toEqual([
		"https://api.openai.com/v1/models",
		"https://a.b/x",
	]);
	expect([ensureV1Suffix("https://a.b/"), ensureV1Suffix("https://a.b/v1")]).toEqual([
		"https://a.b/v1",
		"https://a.b/v1",
	]);
});
