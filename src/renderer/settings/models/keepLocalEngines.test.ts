// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { assignTextAgent } from "#renderer/catalogue/assignTextAgent.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { keepLocalEngines, restoreLocalEngines } from "./keepLocalEngines.ts";

const here = () => {
	assignSpeech({ route: "onDevice", localProvider: "whisper", localModel: "small" });
	assignTextAgent({ route: "onDevice", provider: "local", model: "gemma" });
};
/**
 * An empty model stands for somebody who has opened a provider's tab and chosen nothing in it.
 */
const at = (provider: string, model: string) => {
	assignSpeech({ route: "ownProvider", cloudProvider: provider, cloudModel: model });
	assignTextAgent({ route: "ownProvider", provider, model });
};

// The steps run in order while the settings count as open; the last text is what must be in force
// after closing. In the third row the last working choice was "openai", an online one, so it isn't
// brought back.
test.each([
	[
		"whoever only looks at a provider keeps the models of this computer",
		[here, () => at("groq", "")],
		"small gemma",
	],
	["whoever chooses a provider has it", [here, () => at("openai", "m")], "openai openai"],
	["nobody is sent back to a service", [here, () => at("openai", "m"), () => at("groq", "")], "groq groq"],
])("%s", (_case, steps, inForce) => {
	getSettings().setOpenaiApiKey("sk-1");
	// Has to start before the steps: it follows the store and notes each working choice as it is
	// made.
	const end = keepLocalEngines();
	for (const step of steps) step();
	end();
	const { useLocalWhisper, whisperModel, cloudTranscriptionProvider, textAgentProvider, textAgentModel } =
		getSettings();
	// A local engine is named by its model and an online one by its provider, so "small gemma"
	// means that both roles are back on this computer.
	const speech = useLocalWhisper ? whisperModel : cloudTranscriptionProvider;
	expect(`${speech} ${textAgentProvider === "local" ? textAgentModel : textAgentProvider}`).toBe(inForce);
});

test.each([
	["quitting", () => dispatchEvent(new Event("pagehide"))],
	["a crash", restoreLocalEngines],
])("they do so also after %s with the settings open", (_case, leave) => {
	here();
	const end = keepLocalEngines();
	at("groq", "");
	leave();
	// Checked before `end`, which restores the engines as well and would hide that `leave` had
	// not.
	expect(getSettings()).toMatchObject({ useLocalWhisper: true, textAgentProvider: "local" });
	// Ends the subscription, so that it doesn't reach into the next case. The stored copy is gone
	// by now, and nothing is restored twice.
	end();
});
