/*
 * Renders one question twice, with the keyboard on either button, and expects the same order both
 * times: the first button stands at the right.
 */
import { expect, test } from "vitest";
import { messagePage } from "./dialogPages.ts";

test("the buttons of a question keep their places, whichever of them has the keyboard", () => {
	const labels = (defaultId: number) => {
		const { html } = messagePage({ message: "Sound", buttons: ["Allow", "Not now"], defaultId });
		return [...html.matchAll(/<button[^>]*>([^<]*)/g)].map(([, label]) => label);
	};
	expect([labels(0), labels(1)]).toEqual([
		["Not now", "Allow"],
		["Not now", "Allow"],
	]);
});
