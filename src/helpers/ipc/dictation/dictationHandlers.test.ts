import { expect, test } from "vitest";
import { dictationHandlers } from "./dictationHandlers.ts";

test.each([
	["another program's window", false, [5], 5],
	["the overlay, whose menu closes", true, [9, 9, 0, 5], 5],
	["a window that no system tells of", true, [null], null],
])(
	"the words are meant for what is behind the overlay: %s is in front",
	async (_case, isFocused, active, target) => {
		const handlers = dictationHandlers({
			clipboardManager: { prepare() {}, activeWindow: async () => active.shift() ?? null },
			windowManager: { mainWindow: { isFocused }, captureTargetPid() {} },
		} as unknown as Parameters<typeof dictationHandlers>[0]);
		expect(await handlers.capturePasteTarget()).toBe(target);
	},
);
