/*
 * Tests the model pickers in the running application, against loopback servers that stand in for
 * the download hosts. The catalogue's entries are changed in place to point at these servers and
 * are put back when the test ends. The helpers send small expressions to the gallery page and poll
 * until they hold, so each step waits for what the one before it caused. Both tests share one
 * application and one gallery, which is why they delete the models they install.
 */
import { execFileSync } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { startFileServer } from "#testing/fileServer.ts";
import { openGallery } from "#testing/gallery/openGallery.ts";
import { writeParakeetModel } from "#testing/standInParakeet.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { sharedApp, type TestApp } from "#testing/testApp.ts";
import { until } from "#testing/testDesktop.ts";

let app: TestApp;
let gallery: Awaited<ReturnType<typeof openGallery>>;
beforeAll(async () => {
	app = await sharedApp();
	gallery = await openGallery(app, "?pickers");
});
afterAll(() => gallery.close());

/**
 * Only an enabled button matches. It is focused first because `click()` from a script moves no
 * focus, and a test below checks where the focus ends up.
 */
const press = (name: string) =>
	until(
		() =>
			gallery.page(`(({ button }) => (button.focus(), button.click(), true))({
				button: document.querySelector('button[aria-label="${name}"]:enabled'),
			})`),
		name,
	);
const has = (name: string) =>
	until(() => gallery.page(`document.querySelector('button[aria-label="${name}"]') !== null`), name);
/**
 * `JSON.stringify` quotes the text, as it becomes part of the expression's source.
 */
const says = (text: string) =>
	until(() => gallery.page(`document.body.innerText.includes(${JSON.stringify(text)})`), text);
/** The button shows first that a model is here. */
const isChosen = (name: string) =>
	expect.poll(() =>
		gallery.page(`document.querySelector('.item-cover[aria-label="${name}"]')?.ariaPressed ?? null`),
	);

/** The first two language models come from a loopback address, as long as the test lasts. */
async function offerModels(address: string, sizeBytes: number, sha256: string) {
	const swap = (offer: [string, number, string] | null) =>
		app.main(({ made }, given) => {
			const [provider] = made.localModelCatalog.getLocalProviders();
			const former = globalThis as typeof globalThis & { former?: object[] };
			const [one, other] = provider!.models;
			const held = [provider!, one!, other!];
			if (given) {
				// Copies are taken before anything is overwritten. They wait on `globalThis`
				// because the restoring call is a separate one and shares no variables with this.
				former.former = held.map((row) => ({ ...row }));
				Object.assign(provider!, { baseUrl: given[0] });
				for (const model of [one!, other!]) Object.assign(model, { sizeBytes: given[1], sha256: given[2] });
			} else for (const [index, row] of held.entries()) Object.assign(row, former.former?.[index]);
			return [one!, other!].map(({ id, name }) => ({ id, name }));
		}, offer);
	// Registered before the change, so a failure halfway is undone too. If nothing was saved yet,
	// assigning undefined changes nothing.
	onTestFinished(() => swap(null).then(() => {}));
	return (await swap([address, sizeBytes, sha256])) as [
		{ id: string; name: string },
		{ id: string; name: string },
	];
}

test("two windows fetch a model each: both are seen, one is stopped, and nothing is lost", async () => {
	const body = randomBytes(6_000_000);
	let finish = () => {};
	const half = body.length / 2;
	const server = await startFileServer({ body, etag: '"1"', silentAfter: half, pauseMs: 10 }, (response) => {
		// The full length of 6,000,000 bytes is announced but only 3,000,000 are sent, so this
		// download stays open until `finish` sends the rest.
		response.writeHead(200, { "content-length": body.length }).write(body.subarray(0, half));
		finish = () => response.end(body.subarray(half));
	});
	onTestFinished(() => server.close());
	const sha256 = createHash("sha256").update(body).digest("hex");
	const [own, other] = await offerModels(server.address, body.length, sha256);
	onTestFinished(async () => {
		for (const { id } of [own, other]) await app.page("controlPanelWindow", `appBridge.modelDelete("${id}")`);
	});
	await press(`Download ${own.name}`);
	await has(`Cancel ${own.name}`);
	await says(`Downloading ${own.name}`);
	// The second download must not start before the first request has arrived, or the two could
	// get each other's answers.
	await until(() => server.requests.length === 1);
	// `void` and the final 0 make the call return at once instead of waiting for the whole
	// download.
	await app.page("controlPanelWindow", `void appBridge.modelDownload("${other.id}"); 0`);
	await has(`Cancel ${other.name}`);
	await until(() => server.requests.length === 2); // the server answers each in its own way
	const shown = `[...document.querySelectorAll(".banner")].find((one) => one.textContent.includes("${own.name}"))`;
	await until(() => gallery.page(`/[1-9]%/.test(${shown}.textContent)`), "progress");
	await press(`Cancel ${own.name}`);
	await has(`Download ${own.name}`);
	await says("The download has been cancelled.");
	// Only now can the other model be completed, which shows that cancelling the first left it
	// running.
	finish();
	await has(`Delete ${other.name}`);

	server.replies = [{ status: 503 }];
	await press(`Download ${own.name}`);
	await says("Please try again later.");
	server.replies = [{ body, etag: '"1"' }];
	await press(`Download ${own.name}`);
	await has(`Delete ${own.name}`);
	await isChosen(own.name).toBe("true");
	await isChosen(other.name).toBe("false");
	// A range in the last request means that the download went on from bytes already on disk
	// instead of starting over.
	expect(server.requests.at(-1)?.range).toBeDefined();
	// The Download button that was pressed is gone by now, and the focus must be on the one that
	// took its place.
	await expect.poll(() => gallery.page("document.activeElement.ariaLabel")).toBe(`Delete ${own.name}`);

	await press(`Delete ${own.name}`);
	// `click()` returns undefined, so the comparison is true as soon as the dialog's button exists
	// and was clicked.
	await until(() =>
		gallery.page("document.querySelector('[role=alertdialog] .btn-danger').click() === undefined"),
	);
	await has(`Download ${own.name}`);
	// Null, unlike "false", means that no pressed state is there at all: a model that isn't
	// installed can't be chosen.
	await isChosen(own.name).toBeNull();
});

test("a speech model that comes packed is seen to be installed, and can be stopped then too", async () => {
	const folder = temporaryFolder();
	const id = "parakeet-tdt-0.6b-v3";
	// Returns the entry as it was before the change. An empty change therefore just reads it, and
	// passing that copy back restores it.
	const offer = (change: object) =>
		app.main(
			({ made }, model, next) => {
				const info = made.localModelCatalog.getParakeetModels()[model]!;
				const former = { ...info };
				Object.assign(info, next);
				return former;
			},
			id,
			change,
		);
	const info = await offer({});
	onTestFinished(() => offer(info).then(() => {}));
	writeParakeetModel(join(folder, info.extractDir));
	// Random bytes hardly compress, so unpacking has some 16 MB to work through and lasts long
	// enough to be seen and cancelled.
	writeFileSync(join(folder, info.extractDir, "weights"), randomBytes(16_000_000));
	execFileSync("tar", ["-cjf", join(folder, "model"), "-C", folder, info.extractDir]);
	const server = await startFileServer({ body: readFileSync(join(folder, "model")) });
	onTestFinished(() => server.close());
	await offer({ downloadUrl: server.address, expectedSizeBytes: 100 });

	// The exact text picks the tab itself among the elements that carry this value.
	const start = `[...document.querySelectorAll("[data-value=nvidia]")].find((one) => one.textContent === "NVIDIA").click()`;
	await until(() => gallery.page(`${start} === undefined`), "the other engine");
	await press(`Download ${info.name}`);
	await says(`Installing ${info.name}`);
	await press(`Cancel ${info.name}`);
	await has(`Download ${info.name}`);
	// A second run must succeed after the cancelled one, so nothing half unpacked may stand in its
	// way.
	await press(`Download ${info.name}`);
	await has(`Delete ${info.name}`);
	await isChosen(info.name).toBe("true");
	await app.page("controlPanelWindow", `appBridge.deleteParakeetModel("${id}")`);
});
