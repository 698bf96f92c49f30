import { expect, test } from "vitest";
import { extractProviderDetail, getModelErrorGuidance, type ModelErrorInput } from "./modelErrorGuidance.ts";

test.each<[ModelErrorInput, string | undefined]>([
	[{ message: "No reasoning model selected" }, "noModel"],
	[{ message: "Groq returned empty response" }, "noAnswer"],
	[{ message: "Openai API key not configured" }, "missingKey"],
	[{ message: 'Groq API error: 401 {"error":{"message":"Invalid API Key"}}' }, "invalidKey"],
	[{ message: "Cannot convert argument to a ByteString because the character at index 10 …" }, "invalidKey"],
	[{ message: "Failed to construct 'Request': String contains non ISO-8859-1 code point." }, "invalidKey"],
	[{ message: "llama-server request failed: connect ECONNREFUSED 127.0.0.1:8200" }, "localEngineFailed"],
	[{ message: "llama-server binary not found" }, "localEngineMissing"],
	[{ message: "whisper-server returned status 500: odd" }, "localEngineRefused"],
	[{ message: "llama-server returned status 400: conversation roles must alternate" }, "localEngineRefused"],
	[{ message: "llama-server returned status 500: out of memory" }, "localEngineFailed"],
	[{ status: 429, message: "You exceeded your current quota" }, "quotaExceeded"],
	[{ code: "RATE_LIMITED", message: "API Error: 429 You exceeded your current quota" }, "quotaExceeded"],
	[{ code: "RATE_LIMITED", message: "API Error: 429 Slow down" }, "rateLimited"],
	[{ status: 429, message: "Please try again in 8.5s. Upgrade at groq.com/settings/billing" }, "rateLimited"],
	[{ code: "SERVER_ERROR", message: "request timed out" }, "overloaded"],
	[{ status: 400, message: "This model's maximum context length is 8192 tokens" }, "contextOverflow"],
	[{ message: "Request too large: Limit 8000. Upgrade at groq.com/settings/billing" }, "contextOverflow"],
	[{ message: "The model m.gguf does not exist" }, undefined],
	[{ message: "The model m does not exist" }, "modelNotFound"],
	[{ message: 'API Error: 404 {"error":"model \'small\' not found"}' }, "modelNotFound"],
	[{ message: "API Error: 404 File Not Found (/v1/audio/transcriptions)" }, "address.notFound"],
	[{ message: "Request timed out after 30s" }, "timeout"],
	[{ message: "getaddrinfo ENOTFOUND api.example" }, "network"],
	[{ message: "getaddrinfo ENOTFOUND nas.local" }, "server.unreached"],
	[{ message: "connect ECONNREFUSED ::1:11434" }, "server.unreached"],
	[{ message: "connect EHOSTUNREACH 192.168.1.20:8080 - Local (0.0.0.0:0)" }, "server.unreached"],
	[{ message: "Connect Timeout Error (attempted address: nas:8080, timeout: 10000ms)" }, "server.unreached"],
	[{ message: "Connect Timeout Error (attempted address: api.example:443, timeout: 10000ms)" }, "timeout"],
	[{ message: "unable to verify the first certificate" }, "server.untrusted"],
	[{ status: 503, message: "API error: 503 Loading model" }, "server.loading"],
	[{ message: "Response stream ended without a finish reason." }, "network"],
	[{ statusCode: 503 }, "overloaded"],
	[{ status: 200, statusCode: 503 }, undefined],
	[{ code: "NETWORK_ERROR", message: "fetch failed" }, undefined],
	[{ message: " Cancelled " }, undefined],
	[{}, undefined],
])("%j is %s", (error, kind) => {
	expect(getModelErrorGuidance(error)?.kind).toBe(kind);
});

test.each([
	['Groq API error: 401 {"error":{"message":"Invalid API Key"}}', "Invalid API Key"],
	["API Error: 401 Unauthorized", "Unauthorized"],
	["Transcription failed: no model {x", "no model {x"],
	["x".repeat(300), `${"x".repeat(279)}…`],
	[null, ""],
])("the provider's own words in %s", (message, detail) => {
	expect(extractProviderDetail(message)).toBe(detail);
});
