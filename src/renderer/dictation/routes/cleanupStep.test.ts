// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { setAgentName } from "#renderer/dictation/agentName.ts";
import { reasoningService } from "#renderer/reasoning/reasoningService.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { cleanUpTranscription, resolveReasoningRoute } from "./cleanupStep.ts";

/**
 * Taken before a test changes anything. `beforeEach` puts it back with `true`, which replaces the
 * whole state instead of merging, so no setting passes from one test to the next.
 */
const initial = useSettingsStore.getState();
const processText = vi.spyOn(reasoningService, "processText");
beforeEach(() => {
	localStorage.clear();
	const chosen = {
		textAgentMode: "providers",
		textAgentProvider: "openai",
		textAgentModel: "gpt-5.2",
	} as const;
	useSettingsStore.setState({ ...initial, ...chosen }, true);
	// Drops the calls and answers of the test before; unless a test says otherwise, the model
	// answers "Tidy."
	processText.mockReset().mockResolvedValue("Tidy.");
});

const server = "http://nas.local";
// Rows name only the fields they are about, since `toMatchObject` lets others pass. Their settings
// are merged over the ones from `beforeEach`.
test.each<[string, Partial<SettingsValues>, string, object]>([
	["an ordinary sentence", {}, "buy chairs", { kind: "cleanup", config: { provider: "openai" } }],
	["the agent's name", {}, "Hey Nova! Buy chairs", { kind: "agent", model: "gpt-5.2" }],
	["without an agent", { useDictationAgent: false }, "Hey Nova", { kind: "cleanup" }],
	["no model", { textAgentModel: "" }, "Hey Nova", { kind: "skip" }],
	["cleanup off", { useCleanupModel: false }, "Hey Nova", { kind: "skip" }],
	[
		"a server that knows its model",
		{ textAgentModel: "", textAgentMode: "self-hosted", textAgentRemoteUrl: server },
		"Hey Nova",
		{ kind: "agent", model: "", config: { provider: "lan", lanUrl: server } },
	],
	[
		"clean-up's own choice, as earlier versions had it",
		{ cleanupProvider: "groq", cleanupModel: "m" },
		"buy",
		{ model: "gpt-5.2", config: { provider: "openai" } },
	],
])("%s", (_case, settings, text, route) => {
	useSettingsStore.setState(settings);
	expect(resolveReasoningRoute(text, getSettings(), "Nova")).toMatchObject(route);
});

/**
 * No `askCloud` is given, so clean-up and agent both end at the `processText` spy. The settings go
 * in as a function, which lets a second attempt read them anew.
 */
const clean = (text: string) => cleanUpTranscription(text, "local", getSettings);

test("the agent gets its own prompt once it has a name", async () => {
	const promptOf = async () => {
		await clean("Nova, buy chairs");
		// The fourth argument of `processText` is the config. Only the agent's route puts a
		// `systemPrompt` into it.
		return processText.mock.lastCall?.[3]?.systemPrompt;
	};
	// With the storage cleared no name has been chosen, so the same sentence is merely tidied up.
	expect(await promptOf()).toBeUndefined();
	setAgentName("Nova");
	expect(await promptOf()).toContain("Nova");
});

/**
 * 2133 words of five characters and the spaces between them make 12,797 characters, which still
 * have to pass as short enough. With " more" it is 12,802, and the model's answer must not be
 * used. Another token limit or estimate needs another count here.
 */
const LONGEST = Array.from({ length: 2133 }, (_, index) => `w${1000 + index}`).join(" ");
const untidied = (reason: object) => ({ title: "dictation.cleanupFailed", hasWords: true, ...reason });
// The loop shows that 200 times "no" shrinks to three before the answer is compared with what was
// heard. An answer of blanks gives back the trimmed words.
test.each<[string, string, string, object]>([
	["as the model has it", "uh tidy", "Tidy.", { text: "Tidy." }],
	["a loop", "uh no", "no ".repeat(200), { text: "no no no" }],
	["nothing", " uh tidy ", " \n", { text: "uh tidy" }],
	["the longest text", LONGEST, LONGEST.toUpperCase(), { text: LONGEST.toUpperCase() }],
	[
		"too long a text",
		`${LONGEST} more`,
		"Tidy.",
		{ text: `${LONGEST} more`, untidied: untidied({ messageKey: "dictation.tidying.tooLong" }) },
	],
	[
		"something else",
		"we need new chairs",
		"I'm sorry, but I can't help with that.",
		{ text: "we need new chairs", untidied: untidied({ messageKey: "dictation.tidying.unlike" }) },
	],
])("%s", async (_case, heard, answer, words) => {
	processText.mockResolvedValue(answer);
	await expect(clean(heard)).resolves.toMatchObject(words);
});

test("no failure of a model holds words back; only the agent can fail", async () => {
	setAgentName("Nova");
	const failure = Object.assign(new Error("no program"), { code: "MODEL_NOT_DOWNLOADED" });
	processText.mockRejectedValue(failure);
	const reason = { code: "MODEL_NOT_DOWNLOADED", rawMessage: "no program" };
	await expect(clean("uh tidy")).resolves.toMatchObject({ text: "uh tidy", untidied: untidied(reason) });
	// The agent is asked outside the `try` that guards the clean-up, so the very same error object
	// reaches the caller.
	await expect(clean("Nova, buy chairs")).rejects.toBe(failure);
	// An answer equal to the words that were said counts as none.
	processText.mockResolvedValue("Nova, buy chairs"); // as some answer when they have nothing to say
	await expect(clean("Nova, buy chairs")).rejects.toThrow("no answer");
});

test("after half a minute words arrive as they were heard, and the model is left alone", async () => {
	vi.useFakeTimers();
	// This promise never settles, so only the limit of 30,000 ms can end the wait.
	processText.mockReturnValue(new Promise(() => {}));
	const words = clean("uh tidy");
	await vi.advanceTimersByTimeAsync(30_000);
	await expect(words).resolves.toMatchObject({ text: "uh tidy", untidied: untidied({ status: 408 }) });
	// The fifth argument is the signal: giving up on the answer also has to reach whoever is
	// working on it.
	expect(processText.mock.lastCall?.[4]?.aborted).toBe(true);
	vi.useRealTimers();
});

test("what the agent writes keeps what repeats in it", async () => {
	setAgentName("Nova");
	// Nine zeros in a row, which the agent's path has to leave whole, whereas a tidied transcript
	// has its loops cut.
	const answer = `const a = [${"0, ".repeat(8)}0];`;
	processText.mockResolvedValue(answer);
	await expect(clean("Nova, write an array")).resolves.toEqual({ text: answer, isAnswer: true });
});

test("a provider that is left before its answer isn't asked again, the next one is", async () => {
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	// Only the first call goes this way, the second gets the usual "Tidy." Changing the provider
	// during the call aborts the signal, and `cleanUp` passes that on instead of keeping the
	// words, so that `withReader` can start over with the new settings.
	processText.mockImplementationOnce(async (_text, _model, _agent, _config, signal) => {
		useSettingsStore.setState({ textAgentProvider: "groq", textAgentModel: "m" });
		signal?.throwIfAborted();
		return "From whoever was left.";
	});
	const words = clean("uh tidy");
	await vi.runAllTimersAsync();
	// `toEqual` also makes sure that no `untidied` reason is left over from the first attempt.
	expect(await words).toEqual({ text: "Tidy." });
	expect(processText.mock.calls.map(([, , , config]) => config?.provider)).toEqual(["openai", "groq"]);
});
