import { expect, test } from "vitest";
import type { ShellWindow } from "#types/shell.ts";
import { PasteTarget } from "./pasteTarget.ts";

const watch = (active: (number | null)[], isFocused = false) =>
	new PasteTarget(
		{ rememberNote() {}, activeWindow: async () => active.shift() ?? null },
		{ mainWindow: { isFocused } as ShellWindow },
	);

test.each([
	["another program's window", false, [5], 5],
	["the overlay, whose menu closes", true, [9, 9, 0, 5], 5],
	["a window that no system tells of", true, [null], null],
])(
	"the words are meant for what is behind the overlay: %s is in front",
	async (_case, isFocused, active, target) => {
		expect(await watch(active, isFocused).take()).toBe(target);
	},
);

test("who has moved on before the overlay asks still gets the words where the key was pressed", async () => {
	const target = watch([5, 6]);
	target.press();
	expect(await target.take()).toBe(5);
	expect(await target.take()).toBe(6);
});
