// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { InferenceMode } from "#types/inference.ts";

const getLocalModelContextWindow = vi.fn<() => Promise<object>>();
const { useSettingsStore } = await openTestWindow({ getLocalModelContextWindow } as never);
const { resolveAgentModelRoute } = await import("./modelRoute.ts");
const initial = useSettingsStore.getState();

const server = "http://192.168.1.5:9000";
test.each<[InferenceMode, provider: string, model: string, url: string, object]>([
	["providers", "openai", "gpt-5.2", "", { route: "direct", isOnDevice: false }],
	["providers", "groq", "m", "", { route: "direct", supportsTools: true, config: { route: "provider" } }],
	["local", "qwen", "qwen3-8b", "", { supportsTools: true, contextTokens: 8192, isOnDevice: true }],
	["local", "", "mystery-3b", "", { supportsTools: false, config: { route: "local", provider: "local" } }],
	["self-hosted", "lan", "qwen3-4b", server, { isOnDevice: true, config: { route: "lan", lanUrl: server } }],
	["self-hosted", "lan", "", server, { supportsTools: true, isOnDevice: true }],
	["self-hosted", "groq", "m", "", { config: { route: "lan", lanUrl: "" } }],
	["enterprise", "azure", "m", "", { route: "unsupported", reason: "enterprise" }],
	["self-hosted", "lan", "", "", { route: "unsupported", reason: "no_model" }],
	["local", "", "", "", { route: "unsupported", reason: "no_model" }],
])("%s, %s, %s %s", async (textAgentMode, textAgentProvider, textAgentModel, textAgentRemoteUrl, route) => {
	getLocalModelContextWindow.mockResolvedValue({ success: true, contextTokens: 8192 });
	const chosen = { textAgentMode, textAgentProvider, textAgentModel, textAgentRemoteUrl };
	useSettingsStore.setState({ ...initial, isSignedIn: true, ...chosen }, true);
	expect(await resolveAgentModelRoute()).toMatchObject(route);
});

test("a local model whose window nobody knows gets a small one", async () => {
	getLocalModelContextWindow.mockRejectedValue(new Error("Busy"));
	useSettingsStore.setState({ textAgentMode: "local", textAgentModel: "mystery-7b" });
	expect(await resolveAgentModelRoute()).toMatchObject({ contextTokens: 4096 });
});
