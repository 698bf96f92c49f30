import { expect, test } from "vitest";
import type { ShellWindow } from "#types/shell.ts";
import { PressedPlace } from "./pressedPlace.ts";

const watch = (active: (number | null)[], isFocused = false) =>
	new PressedPlace(
		{ placeOfStop: async () => ({ window: active.shift() ?? null, noteId: null }) },
		{ mainWindow: { isFocused } as ShellWindow },
	);

test.each([
	["another program's window", false, [5], 5],
	["the overlay, whose menu closes", true, [9, 9, 0, 5, 5], 5],
	["a window that no system tells of", true, [null], null],
])(
	"the words are meant for what is behind the overlay: %s is in front",
	async (_case, isFocused, active, target) => {
		expect((await watch(active, isFocused).take()).window).toBe(target);
	},
);

test("who has moved on before the overlay asks still gets the words where the key was pressed", async () => {
	const target = watch([5, 6, 7, 8]);
	const take = async () => (await target.take()).window;
	target.press();
	expect(await take()).toBe(5);
	expect(await take()).toBe(6);
	target.press(); // its words went into a note
	target.forget();
	expect(await take()).toBe(8);
});
