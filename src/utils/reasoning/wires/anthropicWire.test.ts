import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { askModel } from "./askModel.ts";

test.each([
	[200, '{"content":[{"type":"text","text":" Hi. "}]}', "Hi."],
	[200, '{"content":[{"type":"text","text":"H"}],"stop_reason":"model_context_window_exceeded"}', "hi"],
	[200, '{"content":[{"type":"text","text":""}]}', "hi"],
	[200, '{"content":[{"type":"thinking","thinking":"Hm"},{"type":"text","text":"Hi."}]}', "Hi."],
	[200, '{"content":[],"stop_reason":"refusal"}', "The model refused to answer this."],
	[200, '{"content":[]}', "Anthropic returned an empty response."],
	[401, '{"error":{"type":"authentication_error","message":"invalid x-api-key"}}', "invalid x-api-key"],
	[400, '{"error":{"message":"Your credit balance is too low"}}', "Your credit balance is too low"],
	[529, "{}", "Anthropic API error: 529"],
	[502, "<html>", "Anthropic API error: 502"],
	[502, "No upstream", "No upstream"],
])("Anthropic says %i %s to somebody who dictates", async (status, body, expected) => {
	const asked: object[] = [];
	const server = createServer((request, reply) => {
		void json(request).then((sent) => {
			asked.push({ url: request.url, headers: request.headers, body: sent });
			reply.writeHead(status, { "Retry-After": "3600" }).end(body);
		});
	}).listen(0, "127.0.0.1");
	await new Promise((resolve) => server.once("listening", resolve));
	onTestFinished(() => void server.close());
	const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	const route = { provider: "anthropic", label: "Anthropic", base, typed: "", key: "k" } as const;
	const question = { route, model: "m", text: "hi", systemPrompt: "Tidy", temperature: 0 };
	const answer = askModel({ ...question, purpose: "cleanup" }, { fetch, log: silentLog });
	expect(await answer.then(({ text }) => text).catch((error: Error) => error.message)).toBe(expected);
	const messages = [{ role: "user", content: "hi" }];
	expect(asked).toEqual([
		{
			url: "/messages",
			headers: expect.objectContaining({ "x-api-key": "k", "anthropic-version": "2023-06-01" }),
			body: { model: "m", messages, system: "Tidy", max_tokens: 4096 },
		},
	]);
});
