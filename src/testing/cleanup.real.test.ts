import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { until } from "./testDesktop.ts";
import { openTextWindow } from "./textWindow.ts";

const SENTENCE = "we need to buy new chairs for the office";

/** A server of the user's own, which speaks as OpenAI does. */
interface Asked {
	url?: string;
	key?: string;
	messages: { role: string; content: string }[];
}
const asked: Asked[] = [];
let answer: [status: number, body: object];
let thinking = Promise.resolve();
const server = createServer((request, response) => void receive(request, response));
async function receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
	const { url, method, headers } = request;
	const text = Buffer.concat(await request.toArray()).toString();
	const isChat = method === "POST" && url === "/v1/chat/completions";
	if (isChat)
		asked.push({ url, key: headers.authorization, ...(JSON.parse(text) as Pick<Asked, "messages">) });
	if (isChat) await thinking;
	const [status, body] = isChat ? answer : [404, {}];
	response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(body));
}
const say = (content: string) => {
	answer = [200, { choices: [{ message: { role: "assistant", content }, finish_reason: "stop" }] }];
};

let desk: DictationDesk;
beforeAll(async () => {
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	const { port } = server.address() as AddressInfo;
	desk = await startDictationDesk();
	await desk.choose({
		dictationDestination: "paste",
		textAgentMode: "providers",
		textAgentProvider: "custom",
		textAgentModel: "tidy-1",
		textAgentCloudBaseUrl: `http://127.0.0.1:${port}`,
	});
	await desk.app.page(
		"mainWindow",
		`window.addresses = new Set();
		const ask = window.fetch;
		window.fetch = (url, init) => (addresses.add(new URL(url, location).host), ask(url, init));
		Promise.all([appBridge.saveOpenAIKey("sk-openai"), appBridge.saveTextAgentCustomKey("own-key")]).then(() => 0)`,
	);
});
afterAll(async () => {
	await desk.end();
	server.close();
});
const readToasts = () =>
	desk.app.page<string>("mainWindow", `document.querySelector(".toasts")?.textContent`);

const lastRow = async () => (await desk.app.main(({ made }) => made.databaseManager.getTranscriptions()))[0];

test("spoken words arrive tidied up, and only the chosen server has heard them", async () => {
	say("<think>Chairs.</think>We need to buy new chairs for the office.");
	await desk.dictate(SENTENCE);
	await until(desk.text.read);
	expect(desk.text.read()).toBe("We need to buy new chairs for the office.");
	expect(asked).toMatchObject([{ key: "Bearer own-key", messages: [{}, { content: SENTENCE }] }]);
	const { port } = server.address() as AddressInfo;
	expect(await desk.app.page("mainWindow", "[...addresses]")).toEqual([`127.0.0.1:${port}`]);
	await until(async () => (await lastRow())?.status === "completed");
	expect(await lastRow()).toMatchObject({ raw_text: SENTENCE });
});

test("words of a slow model go into no other window: a notice has them", async () => {
	let think = () => {};
	thinking = new Promise((resolve) => {
		think = resolve;
	});
	const [before, requests] = [desk.text.read(), asked.length];
	await desk.dictate(SENTENCE);
	await until(() => asked.length > requests, "the model's work");
	const other = await openTextWindow(desk.app.desktop, "Chat");
	think();
	expect(await until(readToasts)).toContain("another window is in front");
	expect([desk.text.read(), other.read()]).toEqual([before, ""]);
	await desk.text.focus();
});

test("an instruction to the agent brings its answer", async () => {
	await desk.app.page("mainWindow", `localStorage.setItem("agentName", "Office")`);
	say(" Dear Sir or Madam,");
	await desk.dictate(SENTENCE);
	await until(() => desk.text.read().includes("Dear Sir or Madam,"), "the answer");
	expect(asked.at(-1)?.messages[0]?.content).toContain("Office");
	expect(asked.at(-1)?.messages[0]?.content).not.toBe(asked[0]?.messages[0]?.content);
});

test("words that can't be tidied up arrive as they were heard, and the notice leads to the mend", async () => {
	answer = [401, { error: { message: "Unknown key" } }];
	const before = desk.text.read();
	await desk.dictate("the weather is very nice today");
	const notice = await until(async () => (await readToasts())?.includes("tidied up") && readToasts());
	for (const text of [
		"tidied up",
		"rejected your API key",
		"Unknown key",
		"as you said",
		"Open model setup",
	]) {
		expect(notice).toContain(text);
	}
	await until(() => new RegExp(`^${before}.+`).test(desk.text.read()), "the words as they were heard");
	expect(await lastRow()).toMatchObject({ status: "completed", has_audio: 1 });
});

test("a question that the agent can't answer stays on its row, and is asked again", async () => {
	await desk.dictate(SENTENCE);
	const notice = await until(async () => (await readToasts())?.includes("agent") && readToasts());
	for (const text of ["The agent could not answer", SENTENCE, "Copy", "Retry"])
		expect(notice).toContain(text);
	await expect.poll(lastRow).toMatchObject({ status: "failed", raw_text: SENTENCE, has_audio: 1 });

	say("New chairs, please.");
	await desk.app.page(
		"mainWindow",
		`[...document.querySelectorAll(".toast button")].find(({ textContent }) => textContent === "Retry").click()`,
	);
	await until(async () => (await lastRow())?.text === "New chairs, please.", "an answer on the row");
	expect(await lastRow()).toMatchObject({ status: "completed", raw_text: SENTENCE });
});
