import { once } from "node:events";
import { createServer } from "node:http";
import { isQuick, load, median } from "./tools.mjs";

export const name = "chat";

const QUESTIONS = isQuick ? 2 : 15;
const WORDS = isQuick ? 20 : 2000;
const WORD_MS = 4;
const SENTENCES = "The **worktop** comes on Thursday, provided that `nobody` moves the sockets again. ";
const wait = (ms) => new Promise((next) => setTimeout(next, ms));

/** From a model's first word to the same word on the screen, and a long answer while it is written. */
export async function run(print) {
	const { startDesktop, until } = await load("testing/testDesktop.ts");
	const { startApp } = await load("testing/testApp.ts");
	const model = await startModel();
	const desktop = await startDesktop();
	try {
		const app = await startApp({ desktop });
		const panel = (script) => app.page("controlPanelWindow", script);
		await until(() => panel("document.querySelector('.statusbar') !== null"));
		const settings = {
			textAgentMode: "providers",
			textAgentCloudMode: "byok",
			textAgentProvider: "custom",
			textAgentModel: "talker-1",
			textAgentCloudBaseUrl: `${model.url}/v1`,
		};
		await app.page("mainWindow", `Object.assign(localStorage, ${JSON.stringify(settings)}) && null`);
		await panel("document.querySelector('.rail button[aria-label=Chat]').click()");
		await until(() => panel("document.querySelector('[data-chat-input]') !== null"));
		const ask = (question) => panel(`(${askInPage.toString()})("${question}")`);

		const delays = [];
		for (let round = 0; round < QUESTIONS; round++) delays.push((await ask("Short?")) - model.saidAt());
		const [first, ...others] = delays;
		print(
			`first word on the screen ${median(others).toFixed(0)} ms after the model has said it, the first time ${first.toFixed(0)} ms (target: at most 30 ms)`,
		);

		await panel(`window.longest = 0; new PerformanceObserver((list) => {
			for (const { duration } of list.getEntries()) window.longest = Math.max(window.longest, duration);
		}).observe({ type: "longtask" })`);
		const startedAt = performance.now();
		await ask("Long?");
		await until(() => panel("document.querySelector('.composer [aria-label=Send]') !== null"));
		const seconds = (performance.now() - startedAt) / 1000;
		await wait(200);
		const longest = await panel("window.longest");
		print(
			`${WORDS} words in ${seconds.toFixed(1)} s: ${longest > 0 ? `the longest task took ${longest.toFixed(0)} ms` : "no task took longer than 50 ms"} (target: none above 50 ms)`,
		);
		await app.quit();
	} finally {
		model.server.close();
		await desktop.end();
	}
}

/** Speaks as fast as the quickest services do. */
async function startModel() {
	let saidAt = 0;
	const server = createServer(async (request, reply) => {
		let body = "";
		for await (const part of request) body += part;
		const question = JSON.parse(body).messages.findLast(({ role }) => role === "user");
		const isLong = JSON.stringify(question.content).includes("Long?");
		const say = (delta, finish_reason = null) =>
			reply.write(`data: ${JSON.stringify({ id: "1", choices: [{ index: 0, delta, finish_reason }] })}\n\n`);
		reply.writeHead(200, { "Content-Type": "text/event-stream" });
		await wait(100); // thinks
		const words = SENTENCES.split(/(?<= )/);
		saidAt = Date.now();
		for (let word = 0; word < (isLong ? WORDS : 1); word++) {
			say({ content: word % 60 === 59 ? "end.\n\n" : words[word % words.length] });
			if (isLong) await wait(WORD_MS);
		}
		say({}, "stop");
		reply.end("data: [DONE]\n\n");
	});
	server.listen(0, "127.0.0.1");
	await once(server, "listening");
	return { server, url: `http://127.0.0.1:${server.address().port}`, saidAt: () => saidAt };
}

/** Runs in the page. Answers when the first word was drawn. */
async function askInPage(question) {
	const isIdle = () => document.querySelector(".composer [aria-label=Send]") !== null;
	while (!isIdle()) await new Promise((next) => setTimeout(next, 10));
	const field = document.querySelector("[data-chat-input]");
	Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(field, question);
	field.dispatchEvent(new Event("input", { bubbles: true }));
	await new Promise((next) => setTimeout(next, 50));
	const before = document.querySelectorAll(".answer .markdown").length;
	field.form.requestSubmit();
	return new Promise((drawn) => {
		const observer = new MutationObserver(() => {
			if (document.querySelectorAll(".answer .markdown").length === before) return;
			observer.disconnect();
			requestAnimationFrame(() => setTimeout(() => drawn(Date.now())));
		});
		observer.observe(document.body, { subtree: true, childList: true });
	});
}
