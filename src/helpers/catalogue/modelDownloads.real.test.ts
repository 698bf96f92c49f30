/*
 * Runs the real application against a loopback file server and takes one model through a kill, a
 * resumed download, a cancellation and a last resumption. Each stage relies on the part file that
 * the stage before left in the same home folder.
 */
import { createHash, randomBytes } from "node:crypto";
import { existsSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startFileServer } from "#testing/fileServer.ts";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";

const body = randomBytes(8_000_000);
const sha256 = createHash("sha256").update(body).digest("hex");

/** Its first language model comes from a loopback address. Answers the model's id and file. */
const offerModel = (app: TestApp, address: string) =>
	app.main(
		({ made }, baseUrl, sizeBytes, digest) => {
			// Changes the catalogue's objects in place, in the memory of the main process. A
			// restart loses this, so each new application has to be offered the model again.
			const [provider] = made.localModelCatalog.getLocalProviders();
			const model = provider!.models[0]!;
			Object.assign(provider!, { baseUrl });
			Object.assign(model, { sizeBytes, sha256: digest });
			return { id: model.id, fileName: model.fileName };
		},
		address,
		body.length,
		sha256,
	);

test("a language model survives the application's death and a pause, and is there whole in the end", async () => {
	const desktop = await startDesktop();
	onTestFinished(() => desktop.end());
	const server = await startFileServer({ body, etag: '"v1"', silentAfter: 2_000_000 });
	onTestFinished(() => server.close());
	const first = await startApp({ desktop });
	const { id, fileName } = await offerModel(first, server.address);
	const file = join(first.home, ".cache", "orvasi", "models", fileName);
	// The size of the part file on disk, or 0 while there is none.
	const received = () => statSync(`${file}.tmp`, { throwIfNoEntry: false })?.size ?? 0;
	const download = `appBridge.modelDownload("${id}")`;
	// Drops the promise and answers 0, so that the call returns while the download is still
	// running.
	await first.page("controlPanelWindow", `void ${download}; 0`);
	await until(() => received() > 1_000_000);
	// SIGKILL can't be caught, so the application gets no chance to tidy up or to save anything
	// more.
	process.kill(await first.main(() => process.pid), "SIGKILL");
	await first.exited;

	const next = await startApp({ desktop, home: first.home });
	await offerModel(next, server.address);
	const page = <T>(expression: string) => next.page<T>("controlPanelWindow", expression);
	// What the killed run left behind. Waiting for a million bytes beyond it shows that the second
	// run adds to the part.
	const before = received();
	await page(`window.told = []; appBridge.onDownloadJobUpdated((_event, job) => told.push(job)); 0`);
	// Keeps the promise in the page, so that its outcome can be read after the cancellation.
	await page(`window.paused = ${download}; 0`);
	await until(() => received() > before + 1_000_000);
	const [job] = await page<{ id: string }[]>("appBridge.getDownloadJobs()");
	expect(job).toMatchObject({ id: `llm:${id}`, kind: "language", modelId: id, totalBytes: body.length });
	expect(await page(`appBridge.cancelDownloadJob("${job?.id}")`)).toEqual({ success: true });
	expect(await page("paused")).toMatchObject({ success: false, code: "DOWNLOAD_CANCELLED" });

	// From here on the server gives the whole body under the same etag, so the part still belongs
	// to it.
	server.replies = [{ body, etag: '"v1"' }];
	expect(await page(download)).toEqual({ success: true, path: file });
	expect(readFileSync(file).equals(body)).toBe(true);
	// Only the first request asks for the file from its start; the two later ones name a range,
	// which shows that both went on with the part.
	expect(server.requests.map(({ range }) => range !== undefined)).toEqual([false, true, true]);
	expect(await page("told.map(({ status }) => status).filter((status) => status !== 'downloading')")).toEqual(
		["cancelled", "completed"],
	);
	expect(await page(`appBridge.modelDelete("${id}")`)).toEqual({ success: true });
	expect([existsSync(file), await page(`appBridge.modelCheck("${id}")`)]).toEqual([false, false]);
	await next.quit();
});
