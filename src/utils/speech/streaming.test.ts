import { expect, test } from "vitest";
import { resolveStreamingTranscript } from "./streamingTranscript.ts";
import { buildSttDictionaryPrompt } from "./sttDictionaryPrompt.ts";

test.each([
	[
		"the answer has the last words",
		{ stopText: "we met on monday and tuesday", accumulated: "we met on monday" },
		"provider",
	],
	[
		"the answer is caught in a loop",
		{ stopText: "we met ".repeat(20), accumulated: "we met on monday" },
		"accumulated",
	],
	["the answer has the punctuation", { stopText: "Hello, world.", accumulated: "hello world" }, "provider"],
	["equal in every way", { stopText: "good day", accumulated: "fine day" }, "provider"],
	["no answer", { stopText: " ", accumulated: "hello" }, "accumulated"],
	["nothing is final", { partial: " hel " }, "partial"],
	["nothing at all", { partial: " " }, "none"],
])("which text counts: %s", (_case, sources, source) => {
	const texts = { provider: "stopText", accumulated: "accumulated", partial: "partial", none: "" } as const;
	const key = texts[source as keyof typeof texts];
	const text = (key && (sources as Record<string, string>)[key]?.trim()) || "";
	expect(resolveStreamingTranscript(sources)).toEqual({ text, source });
});

test("the dictionary as a hint, without the excluded names", () => {
	expect(buildSttDictionaryPrompt([" Alpha ", "", "beta", "Gamma"], ["gamma"])).toBe("Alpha, beta");
	expect(buildSttDictionaryPrompt(null)).toBe("");
});

test("a long dictionary is cut between two words", () => {
	const prompt = buildSttDictionaryPrompt(
		Array.from({ length: 100 }, (_, index) => `word-${10_000 + index}`),
	);
	expect(prompt).toHaveLength(886);
	expect(prompt.split(", ")).toHaveLength(74);
	expect(buildSttDictionaryPrompt(["x".repeat(1000)])).toHaveLength(890);
});
