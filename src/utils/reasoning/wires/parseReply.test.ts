import { expect, test } from "vitest";
import { parseReply } from "./parseReply.ts";

const said = (content: string, finish_reason: string | null = null) =>
	`data: ${JSON.stringify({ choices: [{ delta: { content }, finish_reason }] })}\n\n`;
const usage = 'data: {"choices":[],"usage":{"prompt_tokens":9}}\n\n';
const whole = { choices: [{ message: { content: "We need chairs" }, finish_reason: "length" }] };
test.each<[string, string, unknown]>([
	["in one piece", JSON.stringify(whole), whole],
	[
		"in pieces",
		`: blank\n${said("We need")}${said(" chairs", "length")}${usage}data: [DONE]\n`,
		{ ...whole, usage: { prompt_tokens: 9 } },
	],
	["without its end", said("We need"), { error: "The response stream ended early" }],
	["that became an error", `${said("We")}data: {"error":"Out of memory"}\n`, { error: "Out of memory" }],
	["that is a page for people", "<html>", undefined],
])("an answer %s", (_case, text, reply) => {
	expect(parseReply(text)).toEqual(reply);
});
