import { cpSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { installStandInLlama } from "#testing/standInLlama.ts";
import { startApp } from "#testing/testApp.ts";
import { startDesktop } from "#testing/testDesktop.ts";

test("a window gets its answer from a model on this computer, and no server outlives the application", async () => {
	const desktop = await startDesktop();
	onTestFinished(() => desktop.end());
	const engine = installStandInLlama();
	engine.script({ answers: [{ to: "um hello", text: "Hello." }] });
	const app = await startApp({ desktop, appPath: engine.app.appPath });
	const [id, file] = await app.main(({ made }) => {
		const { id, fileName } = made.localModelCatalog.getLocalProviders()[0]!.models[0]!;
		return [id, `${made.modelManager.modelsDir}/${fileName}`];
	});
	const ask = (text: string) =>
		app.page("mainWindow", `appBridge.processLocalReasoning(${JSON.stringify(text)}, "${id}", null, {})`);
	expect(await ask("um hello")).toMatchObject({ success: false, code: "MODEL_NOT_DOWNLOADED" });

	cpSync(engine.addModel("model.gguf"), join(file));
	expect(await app.page("mainWindow", "appBridge.checkLocalReasoningAvailable()")).toBe(true);
	expect(await ask("um hello")).toEqual({ success: true, text: "Hello." });
	const { pid } = engine.notes()[0]!;
	await app.quit();
	expect(() => process.kill(pid, 0)).toThrow("ESRCH");
});
