/*
 * Tests the helpers that deal with failing work: stopping what was started, logging what nobody
 * waits for, and turning a thrown or rejected error into an answer. The log is a mock throughout,
 * so the tests can see what was reported and with which details.
 */
import { expect, test, vi } from "vitest";
import { attempt } from "./attempt.ts";
import { Disposables } from "./disposables.ts";
import { inBackground } from "./inBackground.ts";
import { settle } from "./settle.ts";

test("everything is stopped once, last started first, although one stop fails", async () => {
	const stopped: string[] = [];
	const running = new Disposables();
	running.add(() => void stopped.push("window"));
	// Stands between the two others, so "window" is reached only if the failure doesn't end the
	// loop.
	running.add(async () => {
		throw new Error("stuck");
	});
	running.add(() => void stopped.push("timer"));
	await expect(running.dispose()).rejects.toMatchObject({ errors: [new Error("stuck")] });
	// Resolves although the first call rejected: the list was emptied before any stop ran.
	await running.dispose();
	expect(stopped).toEqual(["timer", "window"]);
});

test.each([
	["a rejection", async () => Promise.reject(new Error("no disk"))],
	[
		"an exception before the first wait",
		() => {
			// Thrown before there is a promise. It is caught because `inBackground` calls the
			// function inside an async one.
			throw new Error("no disk");
		},
	],
])("optional work logs %s", async (_case, work) => {
	const error = vi.fn<(message: string, meta?: unknown) => void>();
	inBackground({ error }, "The backup", work);
	// `inBackground` returns nothing to await, and its log line comes in a later microtask.
	await vi.waitFor(() => expect(error).toHaveBeenCalledWith("The backup failed", new Error("no disk")));
});

test("a rejected request becomes an answer with message and code", async () => {
	const refused = Promise.reject(Object.assign(new Error("not yours"), { code: "EACCES" }));
	expect(await settle(refused)).toEqual({ success: false, error: "not yours", code: "EACCES" });
	expect(await settle(Promise.reject(new Error("gone")))).toEqual({ success: false, error: "gone" });
});

test.each([
	["thrown", () => Promise.resolve(JSON.parse("{"))],
	["rejected", async () => Promise.reject(new SyntaxError("no JSON"))],
])("work that failed answers that, and the log says what it was about: %s", async (_case, run) => {
	const error = vi.fn<(message: string, meta?: unknown, scope?: string) => void>();
	const label = { failure: "Can't read the note", scope: "notes", about: { id: 4 } };
	// Only a fragment is compared, since the wording of a `JSON.parse` error belongs to the
	// engine.
	const answer = { success: false, error: expect.stringContaining("JSON") };
	expect(await attempt({ error }, label, run)).toEqual(answer);
	expect(error.mock.calls).toEqual([["Can't read the note", { id: 4, error: answer.error }, "notes"]]);
	// No `await` here: work that answers synchronously gets its value back without a promise.
	expect(attempt({ error }, "Can't read the note", () => "text")).toBe("text");
});
