import { join } from "node:path";
import { isQuick, load, median } from "./tools.mjs";

export const name = "languageModel";

const ROUNDS = isQuick ? 1 : 40;

/** What the application adds to a local model's answer. The model answers at once. */
export async function run(print) {
	const { startDesktop } = await load("testing/testDesktop.ts");
	const { startApp } = await load("testing/testApp.ts");
	const { installStandInLlama } = await load("testing/standInLlama.ts");
	const desktop = await startDesktop();
	try {
		const engine = installStandInLlama(join(desktop.env.HOME, "engine"));
		const app = await startApp({ desktop, appPath: engine.app.appPath });
		const id = await app.main(async ({ made }, model) => {
			const { copyFileSync, mkdirSync } = process.getBuiltinModule("node:fs");
			const { id, fileName } = made.localModelCatalog.getLocalProviders()[0].models[0];
			mkdirSync(made.modelManager.modelsDir, { recursive: true });
			copyFileSync(model, `${made.modelManager.modelsDir}/${fileName}`);
			await made.modelManager.prewarmServer(id);
			return id;
		}, engine.addModel("model.gguf"));
		const ask = `appBridge.processLocalReasoning("um hello", "${id}", null, {})`;
		const ours = await app.page("mainWindow", `(${timeEach})(${ROUNDS}, () => ${ask})`);
		const bare = await app.main(askDirectly, ROUNDS, id);
		const more = median(ours) - median(bare);
		print(
			`a tidied text: ${median(ours).toFixed(1)} ms, bare ${median(bare).toFixed(1)} ms, ${more.toFixed(1)} ms more (target: at most 20 ms)`,
		);
		const held = await app.main(async ({ made }, model) => {
			const { monitorEventLoopDelay } = process.getBuiltinModule("node:perf_hooks");
			const delay = monitorEventLoopDelay({ resolution: 5 });
			delay.enable();
			const texts = Array.from({ length: 10 }, (_, at) => `${at} ${"word ".repeat(2000)}`);
			await Promise.all(texts.map((text) => made.localReasoning.processText(text, model)));
			return delay.max / 1e6;
		}, id);
		print(`main process held during ten answers: ${held.toFixed(0)} ms (target: at most 50 ms)`);
		await app.quit();
	} finally {
		await desktop.end();
	}
}

async function timeEach(rounds, act) {
	const times = [];
	for (let round = 0; round < rounds; round++) {
		const startedAt = performance.now();
		await act();
		times.push(performance.now() - startedAt);
	}
	return times;
}
async function askDirectly({ made }, rounds, model) {
	const { port, key } = await made.modelManager.startServer(model); // it runs already
	const headers = { authorization: `Bearer ${key}` };
	const body = JSON.stringify({ messages: [{ role: "user", content: "um hello" }] });
	const times = [];
	for (let round = 0; round < rounds; round++) {
		const startedAt = performance.now();
		const reply = await fetch(`http://127.0.0.1:${port}/v1/chat/completions`, {
			method: "POST",
			headers,
			body,
		});
		if (!reply.ok) throw new Error(await reply.text());
		await reply.text();
		times.push(performance.now() - startedAt);
	}
	return times;
}
