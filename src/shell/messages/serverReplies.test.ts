import { expect, test } from "vitest";
import { rememberRefusal, withoutRefusals } from "./serverReplies.ts";

const SAID = "You have sent: buy new chairs, sk-0123, and that is no question";

test.each<[string, reply: string, entry: unknown, told: unknown]>([
	[
		"in a record",
		JSON.stringify({ error: { message: SAID, code: "bad_input" } }),
		{ error: SAID, code: "bad_input" },
		{ error: "…", code: "bad_input" },
	],
	["cut by somebody", SAID, `API Error: 400 ${SAID.slice(0, 40)}`, "API Error: 400 …"],
	[
		"deep in an entry",
		SAID,
		[{ tries: [{ reason: SAID }], count: 2 }],
		[{ tries: [{ reason: "…" }], count: 2 }],
	],
	[
		"as an error",
		SAID,
		Object.assign(new Error(SAID), { code: "E" }),
		{ name: "Error", message: "…", code: "E" },
	],
	[
		"about something else",
		SAID,
		{ error: "The engine has ended", status: 1 },
		{ error: "The engine has ended", status: 1 },
	],
])("what a server has said stays out of the log: %s", (_case, reply, entry, told) => {
	rememberRefusal(reply);
	expect(withoutRefusals(entry)).toEqual(told);
});
