import { beforeEach, expect, test, vi } from "vitest";
import { terminal } from "#helpers/app/terminal.ts";
import type { SpeechReadiness } from "#types/speechReadiness.ts";
import { announceStart } from "./announceStart.ts";

let lines: string[];
beforeEach(() => {
	lines = [];
	vi.spyOn(terminal, "log").mockImplementation((line: string) => void lines.push(line));
});

const fetching = (received: number): SpeechReadiness => ({ state: "fetching", received, total: 100 });
const ready: SpeechReadiness = { state: "ready" };

test.each([
	["the key that is really set", "Control+Alt+K", [ready], ["Corvalen is ready: press Ctrl+Alt+K"]],
	[
		"each obstacle once, and the key in the end",
		"F8",
		[{ state: "building" }, fetching(10), fetching(20), ready],
		["The speech engine is being built", "Speech model: 10%", "Corvalen is ready: press F8"],
	],
] as const)("%s", async (_case, hotkey, states, expected) => {
	const left: SpeechReadiness[] = [...states];
	const needs = {
		hotkeyManager: { getActiveHotkey: () => hotkey },
		speechReadiness: { look: async () => left.shift() ?? ready },
	};
	await announceStart(needs, 1);
	expect(lines.map((line) => line.split(". ")[0])).toEqual(expected);
});
