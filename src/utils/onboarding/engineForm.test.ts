import { expect, test } from "vitest";
import {
	type EngineDraft,
	isDraftComplete,
	refuseServer,
	withAddress,
	withStoredServer,
} from "./engineForm.ts";

const home = { address: "http://192.168.1.5:8080/v1", key: "home" };
const draft: EngineDraft = {
	route: "ownProvider",
	localEngine: "whisper",
	localModels: { whisper: "base", parakeet: "", llm: "" },
	provider: "groq",
	models: { groq: "whisper-large-v3", openai: "whisper-1", bedrock: "m", custom: "m", gemini: " " },
	server: home,
	storedServer: home,
};
const keys = {
	openaiApiKey: "sk-1",
	anthropicApiKey: "",
	geminiApiKey: "",
	groqApiKey: " ",
	mistralApiKey: "",
	openrouterApiKey: "",
};

test.each<[string, Partial<EngineDraft>, boolean]>([
	["no route", { route: null }, false],
	["a model on this computer", { route: "onDevice" }, true],
	["an engine without a model", { route: "onDevice", localEngine: "parakeet" }, false],
	["no provider", { provider: "" }, false],
	["a key of blanks", {}, false],
	["a provider with its key", { provider: "openai" }, true],
	["no model", { provider: "gemini" }, false],
	["a provider that asks for no key here", { provider: "bedrock" }, true],
	["a server of one's own, which knows its model", { provider: "custom", models: {} }, true],
	["a server without an address", { provider: "custom", server: { address: " ", key: "" } }, false],
])("complete with %s", (_case, change, expected) => {
	expect(isDraftComplete({ ...draft, ...change }, keys)).toBe(expected);
});

test.each([
	["http://models.example.com/v1", "insecureAddress"],
	["https://api.openai.com/v1", "providerAddress"],
	["models.example.com", "noAddress"],
	["https://models.example.com/v1/chat/completions", null],
])("the address %s is refused as %s", (address, expected) => {
	expect(refuseServer(address)).toBe(expected);
});

test("a server's key follows its address, not the field", () => {
	const elsewhere = withAddress(draft, "https://elsewhere.example/v1");
	expect(elsewhere.server.key).toBe("");
	expect(withAddress(elsewhere, "http://192.168.1.5:8080").server.key).toBe("home");
	const typed = { ...elsewhere, server: { ...elsewhere.server, key: "new" } };
	expect(withAddress(typed, "https://elsewhere.example/v2").server.key).toBe("new");
	const office = { address: "https://office.example/v1", key: "office" };
	const back = withStoredServer(withAddress(draft, office.address), office);
	expect(back.server.key).toBe("office");
	expect(withAddress(back, "https://elsewhere.example/v1").server.key).toBe("");
});
