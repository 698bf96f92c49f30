/*
 * Runs the shell with a real Chromium and checks what its pages do when processes are killed,
 * pages crash or close, loads fail or the environment is odd. One shell, started before the tests,
 * is shared, so its browser, session and list of complaints pass from test to test; the tests that
 * kill a process empty that list at their end. The tests on locales and on refusal start a further
 * shell on the same desktop and end it themselves. Listeners are set before the blow that should
 * trigger them, and `until` waits for what no event tells.
 */
import { once } from "node:events";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer as createHttpServer } from "node:http";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { until } from "#testing/testDesktop.ts";
import { startShell, type TestShell } from "#testing/testShell.ts";

let running: TestShell;
beforeAll(async () => {
	running = await startShell({
		pages: {
			"inline.html": "<!doctype html><title>Inline</title><script>document.title = 'ran'</script>",
			"half.html": `<!doctype html><title>Half</title><body><script>
				const picture = new Image();
				picture.src = "http://127.0.0.1:" + location.search.slice(1);
				document.body.append(picture);
			</script>`,
		},
	});
});
afterAll(() => running.end());

const open = async (path = "") => {
	const window = running.shell.windows.create({ x: 100, y: 80, width: 300, height: 200 });
	await window.page.load(`https://app.invalid/${path}`);
	return window;
};
/**
 * The pattern needs the pipe flag ahead of the profile's path, the order in which
 * `browserArguments` lists them. `HOME` keeps browsers with other profiles out.
 */
const browserPid = async () => {
	const { HOME } = running.desktop.env;
	const found = await running.desktop.run("pgrep", "-f", `chromium.*--remote-debugging-pipe.*=${HOME}`);
	return Number(found.split("\n")[0]);
};

test("a killed browser comes back with its windows, their places, pages and storage", async () => {
	const shown = await open("?panel=true");
	const hidden = await open("?hidden");
	shown.show();
	await until(() => shown.page.run("document.hasFocus()"));
	shown.setBounds({ x: 333, y: 222 });
	const storage = join(running.shell.app.dataPath, "browser", "Default", "Local Storage");
	// SIGKILL leaves no time to save, so each value must be on disk before the test goes on. The
	// second round shows that a later change is written out as soon as the first.
	for (const choice of ["former", "latest"]) {
		await shown.page.run(`localStorage.kept = "${choice}"; 0`);
		await until(() => running.desktop.run("grep", "-rl", choice, storage)); // within a second, not a minute
	}
	// Listens before the kill, or a quick reload could pass unnoticed and the test would wait
	// forever.
	const loaded = Promise.all(
		[shown, hidden].map(({ page }) => new Promise<void>((done) => void page.once("loaded", done))),
	);
	process.kill(await browserPid(), "SIGKILL");
	await loaded;
	expect(await shown.page.run("location.search + localStorage.kept")).toBe("?panel=truelatest");
	// The place comes from `setBounds`, the size still from `open`: both must have been kept
	// outside the browser that died.
	expect(shown).toMatchObject({ isVisible: true, bounds: { x: 333, y: 222, width: 300, height: 200 } });
	await until(() => shown.page.run("document.hasFocus()")); // what is typed goes on into it
	expect(hidden.isVisible).toBe(false);
	const answer = running.shell.messages.handle("test-ask", () => "still here");
	expect(await hidden.page.run("appBridge.ask()")).toBe("still here");
	answer();
	// `splice(0)` returns the complaints and empties the list in one step: a killed browser is
	// reported once, and the next test starts with none.
	expect(running.complaints.splice(0)).toHaveLength(1);
});

test("a page that crashes says so each time, and comes back by itself", async () => {
	const window = await open();
	const { page } = window;
	window.show();
	await until(() => page.run("document.hasFocus()"));
	// The cast reaches a method that the type doesn't offer. Taken off the page it loses its
	// `this`, hence the `bind` below.
	const { call } = page as unknown as { call(method: string): Promise<unknown> };
	// The second round shows that the page which came back is watched and restored like the first.
	for (let time = 0; time < 2; time++) {
		const gone = new Promise<{ reason: string }>((resolve) => void page.once("process-gone", resolve));
		const loaded = new Promise<void>((resolve) => void page.once("loaded", resolve));
		call
			.bind(page)("Page.crash")
			.catch(() => {}); // never answered
		expect((await gone).reason).toMatch(/crashed|killed/);
		await loaded;
		// `appBridge` has to be there again too: a reload alone would bring back the document
		// without its way to the main process.
		expect([page.isCrashed, await page.run("typeof appBridge")]).toEqual([false, "object"]);
		await until(() => page.run("document.hasFocus()")); // what is typed goes on into it
	}
});

test("after the process that opens windows has died, the next window opens in the same browser", async () => {
	await open();
	const browser = await browserPid();
	const parentOf = (pid: number) =>
		Number(/PPid:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))?.[1] ?? 0);
	// Climbs from parent to parent until it meets our browser, or ends at process 1 or 0 with
	// false. `pgrep` also finds the extension processes of other browsers on this computer, and
	// those mustn't be killed.
	const isOurs = (pid: number): boolean => pid === browser || (pid > 1 && isOurs(parentOf(pid)));
	const found = (await running.desktop.run("pgrep", "-f", "type=renderer.*extension-process")).split("\n");
	const workers = found.map(Number).filter(isOurs);
	expect(workers).toHaveLength(1);
	process.kill(workers[0]!, "SIGKILL");
	await until(() => !existsSync(`/proc/${workers[0]}`));
	const window = await open("?next");
	// The same process number as before shows that only the worker was replaced, not the whole
	// browser.
	expect([await window.page.run("location.search"), await browserPid()]).toEqual(["?next", browser]);
	running.complaints.length = 0; // of the first try
});

test("what is asked of a page that closes, or has closed, fails at once", async () => {
	// Port 0 lets the system choose a free one. Connections are accepted but get no reply, so
	// whatever loads from here stays pending.
	const silent = createServer(() => {}).listen(0, "127.0.0.1"); // never answers
	await once(silent, "listening");
	const { port } = silent.address() as AddressInfo;
	const [loading, half, busy] = [await open(), await open(), await open()];
	// Three ways to be kept waiting: a document that never arrives, one that arrives but whose
	// picture never does, and a script whose promise never settles.
	const asked = [
		loading.page.load(`http://127.0.0.1:${port}/`),
		half.page.load(`https://app.invalid/half.html?${port}`),
		busy.page.run("new Promise(() => {})"),
	];
	// Takes up the rejections right away; otherwise they would count as unhandled while the test
	// still waits below.
	const outcomes = Promise.allSettled(asked);
	// One image in the document means that its script has run, so this page is closed in the
	// middle of loading and not before.
	await until(async () => String(await half.page.run("document.images.length")) === "1");
	for (const window of [loading, half, busy]) window.destroy();
	expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
	await expect(loading.page.loadApp()).rejects.toThrow("The page has gone");
	silent.close();
});

test("a load that a crash interrupts is finished by the next document", async () => {
	let [isSlow, isAsked] = [true, false];
	// While `isSlow` holds, the picture's request stays open and with it the load. Afterwards a
	// 404 is enough, since a picture that fails also lets the document finish.
	const slow = createHttpServer((_request, response) => {
		isAsked = true;
		if (!isSlow) response.writeHead(404).end(); // else it keeps the page loading
	}).listen(0, "127.0.0.1");
	await once(slow, "listening");
	// A crash of the page leaves the browser running; a killed browser takes all pages along. The
	// load must survive both.
	for (const crash of ["page", "browser"]) {
		[isSlow, isAsked] = [true, false];
		const window = running.shell.windows.create({ width: 300, height: 200 });
		const { page } = window;
		const loading = page.load(`https://app.invalid/half.html?${(slow.address() as AddressInfo).port}`);
		await until(() => isAsked);
		// Must come before the crash: the document that replaces this one asks for the picture
		// again, and would hang as well.
		isSlow = false;
		const { call } = page as unknown as { call(method: string): Promise<unknown> };
		if (crash === "browser") process.kill(await browserPid(), "SIGKILL");
		else
			call
				.bind(page)("Page.crash")
				.catch(() => {});
		// Still the promise from before the crash. It must neither reject nor stay open.
		await loading;
		expect([page.isCrashed, await page.run("document.title")]).toEqual([false, "Half"]);
		window.destroy();
	}
	slow.close();
	running.complaints.splice(0);
});

test("the policy holds for our pages, and only files of the page's folder are served", async () => {
	const { session } = running.shell;
	// Stays set on the shared session after this test. An inline script isn't allowed under it, so
	// the title below remains "Inline" and doesn't become "ran".
	session.setContentSecurityPolicy("default-src 'self'; connect-src 'self' http://127.0.0.1:*");
	const { page } = await open("inline.html");
	expect(await page.run("document.title")).toBe("Inline");
	const status = (path: string) => page.run(`fetch(${JSON.stringify(path)}).then(({ status }) => status)`);
	// The slash is encoded because the page would resolve a plain `../` itself before asking. So
	// the dots reach whoever serves the files, who has to refuse them.
	expect([await status("/"), await status("/..%2fbridge.js"), await status("/none.js")]).toEqual([
		200, 404, 404,
	]);
});

test("a failed load rejects and is reported", async () => {
	const { page } = await open();
	const failures: unknown[] = [];
	page.on("load-failed", (failure) => void failures.push(failure));
	await expect(page.load("http://127.0.0.1:9/")).rejects.toThrow("ERR_");
	// Comparing the whole list also shows that the failure is reported once, not twice.
	expect(failures).toEqual([expect.objectContaining({ url: "http://127.0.0.1:9/", isMainFrame: true })]);
});

test("a page learns the path of a chosen or dropped file, not of one it made itself", async () => {
	const window = await open();
	const { page } = window;
	const file = join(running.desktop.env.HOME, "grüße.txt");
	writeFileSync(file, "hello");
	// `note` runs at once for the file made by script, so its empty path comes first in `paths`.
	// Without `preventDefault` on `dragover` the page would never get the drop.
	await page.run(`document.body.innerHTML = '<input type="file">';
		window.paths = [];
		const note = (files) => paths.push(...[...files].map(appBridge.getPathForFile));
		document.querySelector("input").addEventListener("change", (event) => note(event.target.files));
		addEventListener("dragover", (event) => event.preventDefault());
		addEventListener("drop", (event) => { event.preventDefault(); note(event.dataTransfer.files); });
		note([new File(["a"], "made.txt")]);`);
	const { call } = page as unknown as {
		call(method: string, params?: object): Promise<{ root: { nodeId: number }; nodeId: number }>;
	};
	const ask = call.bind(page);
	// Node numbers hold only for a document that was asked for first, so this call must precede
	// the search for the input.
	const { root } = await ask("DOM.getDocument");
	const { nodeId } = await ask("DOM.querySelector", { nodeId: root.nodeId, selector: "input" });
	await ask("DOM.setFileInputFiles", { nodeId, files: [file] });
	await until(async () => String(await page.run("paths.length")) === "2");
	const data = { items: [], files: [file], dragOperationsMask: 1 };
	for (const type of ["dragEnter", "dragOver", "drop"])
		await ask("Input.dispatchDragEvent", { type, x: 50, y: 100, data });
	await until(async () => String(await page.run("paths.length")) === "3");
	// In the order of events: made by the page, chosen, dropped. The ü and ß must come through
	// unchanged.
	expect(await page.run("paths")).toEqual(["", file, file]);
	expect(readFileSync(file, "utf8")).toBe("hello");
});

// No folder can be made in `/proc`, so in the third case `findTemporaryFolder` falls back to the
// profile, whose own path has the ö in it.
test.each([
	["in a plain locale", { LANG: "C" }],
	["in a locale that isn't installed", { LANG: "tr_TR.UTF-8" }],
	["without room for temporary files", { TMPDIR: "/proc" }],
])("a folder's name may have letters that the locale can't say, also %s", async (_, odd) => {
	const { desktop } = running;
	const dataPath = join(desktop.env.HOME, "jörg");
	const { shell, end } = await startShell({ desktop, dataPath, environment: { ...desktop.env, ...odd } });
	const { page } = shell.windows.create({ width: 300, height: 200 });
	await page.loadApp();
	expect(await page.run("document.title")).toBe("Test");
	await end();
});

/** As one that an administrator has forbidden it. */
const REFUSING_BROWSER = `#!${process.execPath}
require("node:fs").createReadStream("", { fd: 3 }).on("data", (data) => {
	for (const text of String(data).split("\\0").filter(Boolean)) {
		const { id, method } = JSON.parse(text);
		const answer = method === "Extensions.loadUnpacked" ? { error: { message: "Forbidden" } } : { result: { product: "Chrome/200" } };
		require("node:fs").writeSync(4, JSON.stringify({ id, ...answer }) + "\\0");
		if (method === "Browser.close") process.exit();
	}
});`;
test("a browser that refuses to open windows is believed, and its reason told", async () => {
	const { desktop } = running;
	const CORVALEN_BROWSER = join(desktop.env.HOME, "refusing-browser");
	// It is started as a program through its first line, so the file must be executable.
	writeFileSync(CORVALEN_BROWSER, REFUSING_BROWSER, { mode: 0o755 });
	const { shell, end } = await startShell({ desktop, environment: { ...desktop.env, CORVALEN_BROWSER } });
	const window = shell.windows.create({ width: 300, height: 200 });
	await expect(window.page.loadApp()).rejects.toThrow("Forbidden");
	await end();
});

test("our pages use the microphone, the clipboard and sound without a question", async () => {
	const window = await open();
	window.show();
	window.focus();
	await until(() => window.isFocused);
	// "granted" means that no question would come, where "prompt" would announce one. Nobody has
	// clicked in this page, so without the browser's autoplay switch `resume` would stay pending
	// and the test would run out of time.
	expect(
		await window.page.run(`(async () => {
			const names = ["microphone", "clipboard-read", "clipboard-write"];
			const states = await Promise.all(names.map(async (name) => (await navigator.permissions.query({ name })).state));
			const audio = new AudioContext();
			await audio.resume();
			return [...states, audio.state, isSecureContext];
		})()`),
	).toEqual(["granted", "granted", "granted", "running", true]);
});
