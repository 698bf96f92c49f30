/*
 * Declares a small contract that mixes requests, sends, events, a signal, a question with a 500 ms
 * limit and local members, and installs it as soon as the module is evaluated, so that loading the
 * page is enough.
 */
import { as, domain, event, local, question, rawEvent, request, send, signal } from "#bridge/define.ts";
import { installBridge } from "#renderer/bridge/installBridge.ts";

/** A small contract with every kind of member, for tests of the shell itself. */
export const testTable = domain({
	ask: request("test-ask", as<(...values: unknown[]) => unknown>()),
	tell: send("test-tell", as<(...values: unknown[]) => void>()),
	onNews: event("test-news", as<unknown>()),
	onSignal: signal("test-signal"),
	onRaw: rawEvent("test-raw", as<unknown>()),
	answerSum: question("test-sum", as<(...numbers: number[]) => number>(), { limitMs: 500 }),
	listens: local(as<() => () => void>()),
	getPathForFile: local(as<(file: File) => string>()),
	getPlatform: local(as<() => string>()),
	getBuildSettings: local(as<() => object>()),
});

installBridge([testTable]);
