// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { playStartCue } from "./dictationCues.ts";

afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
});

test("the sound output rests half a minute after the last tone, and wakes for the next one", async () => {
	vi.useFakeTimers();
	const heard: string[] = [];
	const silent = class {
		state = "suspended"; // no tone is made then
		resume = async () => void heard.push("wakes");
		suspend = async () => void heard.push("rests");
	};
	vi.stubGlobal("AudioContext", silent);
	await playStartCue();
	vi.advanceTimersByTime(20_000);
	await playStartCue();
	vi.advanceTimersByTime(20_000);
	expect(heard).toEqual(["wakes", "wakes"]);
	vi.advanceTimersByTime(10_000);
	await playStartCue();
	expect(heard).toEqual(["wakes", "wakes", "rests", "wakes"]);
});
