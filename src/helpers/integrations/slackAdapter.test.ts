import { afterEach, beforeEach, expect, test } from "vitest";
import { startSlack, USER_TOKEN } from "#testing/standInSlack.ts";
import { SlackAdapter } from "./slackAdapter.ts";

let slack: Awaited<ReturnType<typeof startSlack>>;
let waits: number[];
let lines: string[];
let adapter: SlackAdapter;
const credentials = { token: USER_TOKEN, authMode: "user" as const };
beforeEach(async () => {
	slack = await startSlack();
	waits = [];
	lines = [];
	const write = (message: string, details?: unknown) =>
		void lines.push(`${message} ${JSON.stringify(details)}`);
	adapter = new SlackAdapter({
		log: { trace: write, debug: write, info: write, warn: write, error: write },
		productUrl: "https://corvalen.example",
		apiUrl: slack.apiUrl,
		wait: async (ms) => void waits.push(ms),
	});
});
afterEach(async () => {
	await slack.stop();
	if (lines.join().includes(USER_TOKEN)) throw new Error("The token was logged");
});
const push = (content: object = {}) =>
	adapter.push(credentials, { targetId: "C1", title: "Plan", markdown: "Words", ...content });
const paragraphs = (count: number) => Array.from({ length: count }, () => "a".repeat(2000)).join("\n\n");

test("a token says whom it posts as", async () => {
	expect(await adapter.validate(credentials)).toMatchObject({
		account: { id: "U9", name: "@marit · Northpier" },
	});
	expect(await adapter.validate({ botToken: USER_TOKEN, authMode: "bot" })).toMatchObject({
		account: { id: "T1", name: "Northpier" },
	});
	expect(await adapter.validate({ token: "xoxp-0000000-gone" })).toMatchObject({ code: "invalid_auth" });
	expect(lines.at(-1)).toContain("xoxp-...gone");
	expect(await adapter.validate({})).toEqual({ success: false, code: "INVALID_CREDENTIALS" });
});

test("destinations come from all pages, people with their names", async () => {
	expect(await adapter.listTargets(credentials)).toMatchObject({
		truncated: false,
		targets: ["#choir", "#garden", "#kitchen", "@ana, @bo, @cy", "@Ana Lee"].map((name) => ({ name })),
	});
	expect(lines.at(-1)).toContain('"count":1');

	for (let index = 0; index < 1100; index++) slack.conversations.push({ id: `X${index}`, name: `x${index}` });
	const listed = await adapter.listTargets(credentials);
	expect(listed).toMatchObject({ truncated: true });
	expect(listed.targets).toHaveLength(999); // of 1000 conversations one has no name

	slack.refusals["users.conversations"] = [null, { body: { ok: false, error: "missing_scope" } }];
	expect(await adapter.listTargets(credentials)).toMatchObject({ code: "missing_scope", targets: [] });
});

test("whoever talks with many people finds each of them, also the second time", async () => {
	for (let index = 0; index < 1100; index++) {
		const id = `U${1000 + index}`;
		slack.people[id] = { id, name: `person${index}` };
		if (index % 5 === 0) slack.conversations.push({ id: `D${id}`, is_im: true, user: id });
	}
	for (const _time of ["first", "second"]) {
		const { targets } = await adapter.listTargets(credentials);
		expect(targets.filter(({ kind }) => kind === "dm")).toHaveLength(221);
	}
});

test("a long note is one message with a thread, and its footer ends it", async () => {
	expect(await push({ markdown: paragraphs(2) })).toEqual({
		success: true,
		permalink: "https://northpier.slack.com/archives/C1/p1",
		chunks: 2,
	});
	const [first, second] = slack.posted;
	expect(first?.text).toMatch(/^\*Plan\*\na+$/);
	expect(first).toMatchObject({ channel: "C1", mrkdwn: true, unfurl_links: false, unfurl_media: false });
	expect(first).not.toHaveProperty("thread_ts");
	expect(second).toMatchObject({ thread_ts: "1700000000.000001" });
	expect(second?.text).toContain("_Powered by ORVASI <https://corvalen.example|Corvalen>_");

	await push({ title: "**Plan**", markdown: "", footer: false });
	await push({ title: "# 3: __init__.py & more", markdown: "", footer: false });
	expect(slack.posted.slice(2).map(({ text }) => text)).toEqual([
		"*Plan*\n",
		"*# 3: __init__.py &amp; more*\n",
	]);
	expect(await push({ title: null, markdown: null })).toMatchObject({ code: "EMPTY_CONTENT" });
	expect(await push({ targetId: "" })).toMatchObject({ code: "NO_TARGET" });
	expect(slack.posted).toHaveLength(4);
});

test.each([
	["after the pause that Slack asks for", [{ status: 429, headers: { "Retry-After": "2" } }], [2000], true],
	["after a minute when it names none", [{ status: 429 }], [60_000], true],
	["never after a longer one", [{ status: 429, headers: { "Retry-After": "61" } }], [], false],
	["once only", [{ status: 503 }, { status: 502, body: "<html>" }], [60_000], false],
])("a message is sent again %s", async (_case, refusals, expected, success) => {
	slack.refusals["chat.postMessage"] = refusals;
	expect(await push()).toMatchObject({ success });
	expect(waits).toEqual(expected);
	expect(slack.posted).toHaveLength(success ? 1 : 0);
});

test("a message that may have arrived isn't sent again", async () => {
	slack.refusals["chat.postMessage"] = [{ isUnheard: true }];
	expect(await push()).toMatchObject({ success: false, code: "no_answer", action: "none" });
	expect(slack.posted).toHaveLength(1);
});

test("a failure says how much was posted before", async () => {
	const refusal = { body: { ok: false, error: "is_archived" } };
	slack.refusals["chat.postMessage"] = [null, null, refusal];
	slack.refusals["chat.getPermalink"] = [{ status: 500 }];
	expect(await push({ markdown: paragraphs(5) })).toMatchObject({
		code: "is_archived",
		action: "clear-target",
		partial: { sent: 2, total: 5 },
	});
	slack.refusals["chat.postMessage"] = [refusal];
	expect(await push()).toMatchObject({ partial: null });
	await slack.stop();
	await expect.poll(() => push()).toMatchObject({ code: "network_error", action: "retry" }); // once its lines are closed
	expect(waits).toEqual([5000]);
	slack = await startSlack();
});
