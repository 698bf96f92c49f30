// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { signOut } from "./signOut.ts";

beforeEach(() => {
	localStorage.clear();
	localStorage.setItem("theme", "dark");
	localStorage.setItem("customPrompt.cleanup", "Mine");
});

test("signing out starts afresh, but keeps the user's own prompts", async () => {
	await signOut({ authClearSession: async () => ({ success: true }) });
	expect(Object.fromEntries(Object.entries(localStorage))).toEqual({
		"customPrompt.cleanup": "Mine",
		onboardingCurrentStep: "0",
	});
});

test("a session that can't be ended changes nothing", async () => {
	const refusal = { success: false as const, error: "no network" };
	await expect(signOut({ authClearSession: async () => refusal })).rejects.toThrow("no network");
	expect(localStorage.getItem("theme")).toBe("dark");
});
