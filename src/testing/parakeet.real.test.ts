import { execFileSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startDictationDesk } from "./dictationDesk.ts";
import { startFileServer } from "./fileServer.ts";
import { installStandInParakeet, writeParakeetModel } from "./standInParakeet.ts";
import { installStandInWhisper } from "./standInWhisper.ts";
import { temporaryFolder } from "./temporaryFolder.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";
const MODEL = "parakeet-tdt-0.6b-v3";

test("Parakeet is chosen, its model fetched, and spoken words arrive in the window that has the focus", async () => {
	const engine = installStandInWhisper();
	const parakeet = installStandInParakeet(engine);
	const desk = await startDictationDesk(engine);
	// Registered right after the start, so that the desk is ended even when a later step fails.
	onTestFinished(() => desk.end());
	const { app } = desk;
	const page = <T>(expression: string) => app.page<T>("mainWindow", expression);
	const settings = { useLocalWhisper: "true", localTranscriptionProvider: "nvidia", parakeetModel: MODEL };
	await desk.choose({ dictationDestination: "paste", ...settings } as never);
	await page(`appBridge.parakeetServerStart("${MODEL}")`); // as the settings do
	const missing = async () => JSON.stringify(await page("appBridge.getSpeechReadiness()"));
	await until(async () => (await missing()).includes(MODEL), "the chosen engine"); // until then the former one answers
	await desk.pressHotkey();
	await until(() => app.main(({ made }) => made.windowManager.isModelWizardVisible()), "the model setup");
	await desk.returnToText();

	const folder = temporaryFolder();
	const { extractDir } = await app.main(
		({ made }, name) => made.localModelCatalog.getParakeetModels()[name]!,
		MODEL,
	);
	writeParakeetModel(join(folder, extractDir));
	// `-C` makes the paths in the archive relative: the model's folder is at its top, without the
	// temporary folder above it.
	execFileSync("tar", ["-cjf", join(folder, "model.tar.bz2"), "-C", folder, extractDir]);
	const body = readFileSync(join(folder, "model.tar.bz2"));
	const server = await startFileServer({ body });
	onTestFinished(() => server.close());
	// Changes the catalogue's own entry in place, so the download that follows uses the local
	// address. The expected size is the archive's real length in bytes.
	await app.main(
		({ made }, name, downloadUrl, expectedSizeBytes) => {
			Object.assign(made.localModelCatalog.getParakeetModels()[name]!, { downloadUrl, expectedSizeBytes });
		},
		MODEL,
		server.address,
		body.length,
	);
	const path = join(app.home, ".cache", "orvasi", "parakeet-models", MODEL);
	expect(await page(`appBridge.downloadParakeetModel("${MODEL}")`)).toMatchObject({ success: true, path });

	await desk.dictate(SENTENCE);
	await until(desk.text.read);
	expect(desk.text.read()).toBe(SENTENCE);
	// One start in the whole test, although the server was also asked to start before there was a
	// model.
	expect(parakeet.starts()).toHaveLength(1);
	expect(await page(`appBridge.deleteParakeetModel("${MODEL}")`)).toMatchObject({ deleted: true });
	expect(existsSync(path)).toBe(false);
});
