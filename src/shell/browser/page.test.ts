/*
 * Holds back every answer of the browser to see what `Page` sends meanwhile.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { Page } from "./page.ts";

test("a busy computer loads no document before its bridge is in place", async () => {
	const calls: string[] = [];
	let answer = () => {};
	// Shared by all calls and `intercept`, so one `answer()` completes the whole preparation.
	const answered = new Promise<never>((resolve) => {
		answer = resolve as () => void;
	});
	const page = new Page(
		{
			call: (method) => {
				calls.push(method);
				return answered;
			},
			abandonCalls() {},
			bridgeScript: "",
			intercept: () => answered,
			receive() {},
			onFault() {},
		},
		() => Promise.resolve(),
	);
	page.attach("session", "target");
	page.loadApp().catch(() => {}); // nothing answers it
	// Pending promise callbacks run before this resolves, so a navigation that didn't wait would
	// show up by now.
	await nextTurn();
	expect(calls).not.toContain("Page.navigate");
	answer();
	await nextTurn();
	expect(calls).toContain("Page.navigate");
});
