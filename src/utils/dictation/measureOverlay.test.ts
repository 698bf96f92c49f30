import { expect, test } from "vitest";
import { measureOverlay, type OverlayParts } from "./measureOverlay.ts";

const idle: OverlayParts = {
	view: { width: 144, height: 144 },
	content: { left: 80, top: 84, right: 144, bottom: 144 },
	floating: [],
	toasts: null,
	width: 0,
};
test.each<[string, Partial<OverlayParts>, [number, number]]>([
	["the microphone alone", {}, [80, 76]],
	["nothing drawn yet", { content: { left: 0, top: 0, right: 0, bottom: 0 } }, [144, 144]],
	["under the pointer", { width: 340 }, [340, 76]],
	[
		"a long tip at its left",
		{ floating: [{ left: -300.5, top: 95, right: 80, bottom: 120 }], width: 340 },
		[464, 76],
	],
	["a tip that isn't drawn", { floating: [{ left: -300, top: 95, right: -300, bottom: 95 }] }, [80, 76]],
	[
		"a menu that the window can't show yet",
		{ content: { left: 0, top: -276, right: 144, bottom: 144 } },
		[160, 436],
	],
	["a toast that doesn't fit yet", { toasts: { left: -168, top: 4, right: 132, bottom: 64 } }, [328, 156]],
	[
		"the same with the microphone at the left, once it fits",
		{
			view: { width: 328, height: 156 },
			content: { left: 0, top: 96, right: 64, bottom: 156 },
			toasts: { left: 16, top: 16, right: 316, bottom: 76 },
		},
		[328, 156],
	],
])("%s", (_case, change, [width, height]) => {
	expect(measureOverlay({ ...idle, ...change })).toEqual({ width, height });
});
