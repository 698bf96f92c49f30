import { expect, test } from "vitest";
import { PROMPTS_BY_LOCALE } from "#locales/prompts.ts";
import { getLanguageInstruction } from "#locales/transcriptionLanguages.ts";
import { getAgentSystemPrompt, getDefaultPromptText, getWordBoost, resolvePrompt } from "./prompts.ts";

test("the user's own prompt gets name, language and words as the built-in one does", () => {
	const options = {
		agentName: " $& ",
		language: "fr",
		uiLanguage: "de-AT",
		customDictionary: ["Kubernetes", "Łódź"],
	};
	const prompt = resolvePrompt("cleanup", {
		...options,
		customPrompt: "{{agentName}} tidies for {{agentName}}.",
	});
	expect(prompt.startsWith(`$& tidies for $&.\n\n${getLanguageInstruction("fr")}\n\n`)).toBe(true);
	expect(prompt.endsWith(`${PROMPTS_BY_LOCALE.de.dictionarySuffix}Kubernetes, Łódź`)).toBe(true);
});

test("the built-in prompts", () => {
	expect(resolvePrompt("cleanup", { agentName: "  " })).toBe(
		getDefaultPromptText("cleanup", "xx").replaceAll("{{agentName}}", "Assistant"),
	);
	expect(getDefaultPromptText("dictationAgent", "pt-BR")).toBe(PROMPTS_BY_LOCALE.pt.fullPrompt);
	expect(resolvePrompt("chatAgent", { uiLanguage: "fr" })).toBe(getDefaultPromptText("chatAgent"));
});

test("the chat agent hears of the tools that it has, and of notes", () => {
	const base = getDefaultPromptText("chatAgent");
	expect(getAgentSystemPrompt(["toString"])).toBe(base);
	const prompt = getAgentSystemPrompt(["search_notes", "unknown"], "Budget: 5");
	expect(prompt).toMatch(
		/\n\nYou have access to tools\. Use search_notes [^\n]+\n\nBelow are notes [^\n]+\n\nBudget: 5$/,
	);
});

test("blank words aren't listened for", () => {
	expect([getWordBoost(), getWordBoost([" Łódź", " "])]).toEqual([[], [" Łódź"]]);
});
