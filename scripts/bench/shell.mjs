import { spawn } from "node:child_process";
import { mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import x11 from "x11";
import { descendants, isQuick, load, median } from "./tools.mjs";

export const name = "shell";

const rounds = (usual) => (isQuick ? 1 : usual);
const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
const within = (values, limit) => values.filter((value) => value <= limit).length / values.length;

/** The shell beside the same browser driven by hand. */
export async function run(print) {
	const { startShell } = await load("testing/testShell.ts");
	const { startDesktop } = await load("testing/testDesktop.ts");
	const desktop = await startDesktop();
	const compare = (label, ours, bare, unit, target) =>
		print(
			`${label}: ${ours.toFixed(2)} ${unit}, bare ${bare.toFixed(2)} ${unit}, ratio ${(ours / bare).toFixed(2)} (target: ${target})`,
		);
	try {
		const running = await startShell({ desktop });
		const { shell } = running;
		const open = async () => {
			const window = shell.windows.create({ width: 400, height: 300 });
			await window.page.loadApp();
			return window;
		};
		const first = await open();
		await measureRequests(shell, first, compare);
		await measureBytes(shell, first, compare);
		await measureFrames(shell, [first, await open(), await open()], print);
		await measureWindows(shell, compare);
		await running.end();
		await measureStart(desktop, compare);
	} finally {
		await desktop.end();
	}
}

const browserOf = (shell) => shell.windows.parts.browser;

/** The page calls the main process through nothing but the protocol. */
async function addBareCall(shell, { page }) {
	const browser = browserOf(shell);
	const session = page.currentSession;
	await browser.call("Runtime.addBinding", { name: "bare" }, { session });
	const stop = browser.events.on("event", (method, params, from) => {
		if (method !== "Runtime.bindingCalled" || params.name !== "bare" || from !== session) return;
		void browser.call("Runtime.evaluate", { expression: "answerBare(1)" }, { session });
	});
	await page.run(
		"window.callBare = (text) => new Promise((done) => { window.answerBare = done; bare(text); }); 0",
	);
	return stop;
}
/** Milliseconds a call. A page's clock counts in tenths, so that quick calls are timed in groups. */
const timed = (count, call, groupSize = 1) => `(async () => {
	const times = [];
	for (let turn = 0; turn < ${count}; turn++) {
		const start = performance.now();
		for (let one = 0; one < ${groupSize}; one++) await ${call};
		times.push((performance.now() - start) / ${groupSize});
	}
	return times;
})()`;

async function measureRequests(shell, window, compare) {
	const stop = await addBareCall(shell, window);
	const remove = shell.messages.handle("test-ask", (_page, value) => value);
	const ours = [];
	const bare = [];
	for (let round = 0; round < rounds(5); round++) {
		ours.push(...(await window.page.run(timed(15, "appBridge.ask(1)", 20))));
		bare.push(...(await window.page.run(timed(15, "callBare('1')", 20))));
	}
	compare("request and reply", median(ours), median(bare), "ms", "at most 1.5");
	remove();
	stop();
}

async function measureBytes(shell, window, compare) {
	const stop = await addBareCall(shell, window);
	const remove = shell.messages.handle("test-ask", () => 1);
	await window.page.run(`window.sound = new Uint8Array(10_000_000).map((_, index) => index % 251);
		window.sendBare = () => {
			const text = sound.toBase64();
			for (let at = 262_144; at < text.length; at += 262_144) void callBare(text.slice(at - 262_144, at));
			return callBare(text.slice(-(text.length % 262_144)));
		}; 0`);
	const ours = [];
	const bare = [];
	for (let round = 0; round < rounds(15); round++) {
		ours.push(...(await window.page.run(timed(1, "appBridge.ask(sound)"))));
		bare.push(...(await window.page.run(timed(1, "sendBare()"))));
	}
	compare("10 MB from page to main", median(ours), median(bare), "ms", "at most 1.3");
	remove();
	stop();
}

async function measureFrames(shell, windows, print) {
	const delays = [];
	const remove = shell.messages.on("test-tell", (_page, sentAt, frame) => {
		if (frame.length === 1600) delays.push(performance.timeOrigin + performance.now() - sentAt);
	});
	const FRAMES = isQuick ? 10 : 200;
	const send = `(async () => {
		const start = performance.now();
		for (let frame = 0; frame < ${FRAMES}; frame++) {
			await new Promise((next) => setTimeout(next, start + frame * 50 - performance.now()));
			appBridge.tell(performance.timeOrigin + performance.now(), new Uint8Array(1600));
		}
	})()`;
	await Promise.all(windows.map(({ page }) => page.run(send)));
	await wait(200);
	remove();
	print(
		`audio frames of 3 windows: ${delays.length} of ${FRAMES * 3} arrived, ${(within(delays, 20) * 100).toFixed(1)} % within 20 ms, median ${median(delays).toFixed(1)} ms (target: all, 99 %)`,
	);
}

const PAINTED = `new Promise((resolve) => new PerformanceObserver((list) => {
	const paint = list.getEntries().find(({ name }) => name === "first-contentful-paint");
	if (paint) resolve(performance.timeOrigin + paint.startTime);
}).observe({ type: "paint", buffered: true }))`;

async function measureWindows(shell, compare) {
	const browser = browserOf(shell);
	const ours = [];
	const bare = [];
	for (let round = 0; round < rounds(9); round++) {
		let start = Date.now();
		const window = shell.windows.create({ width: 400, height: 300 });
		await window.page.loadApp();
		window.show();
		ours.push((await window.page.run(PAINTED)) - start);
		window.destroy();
		await wait(100);

		start = Date.now();
		let session = "";
		const { targetId } = await browser.openWindow({ x: 0, y: 0, width: 400, height: 300 }, (opened) => {
			session = opened;
		});
		const url = "data:text/html,<title>Test</title><p>Test";
		await browser.call("Page.navigate", { url }, { session });
		const painted = { expression: PAINTED, awaitPromise: true, returnByValue: true };
		bare.push((await browser.call("Runtime.evaluate", painted, { session })).result.value - start);
		await browser.call("Target.closeTarget", { targetId });
		await wait(100);
	}
	compare("one more window, to its first paint", median(ours), median(bare), "ms", "at most 1.3");
}

/** The built application, and the shell with one empty window, beside a browser that shows one empty page. */
async function measureStart(desktop, compare) {
	const { HOME } = desktop.env;
	const environment = { ...desktop.env, CORVALEN_CHANNEL: "development", NODE_ENV: "production", CI: "true" };
	const pixel = await openPixel(desktop.env.DISPLAY);
	const before = await pixel();
	const time = async (program, args, colour) => {
		const start = Date.now();
		const child = spawn(program, args, {
			env: environment,
			stdio: ["ignore", "ignore", "ignore", "pipe"],
			detached: true,
		});
		const exited = new Promise((resolve) => child.once("exit", resolve));
		const isOver = exited.then((code) => Promise.reject(new Error(`${args[0]} ended with ${code}`)));
		const painted = async () => {
			for (let seen = before; colour ? seen !== colour : seen === before; seen = await pixel()) {
				if (Date.now() - start > START_LIMIT_MS) throw new Error(`${args[0]} painted nothing`);
				await wait(5);
			}
			return Date.now() - start;
		};
		try {
			const duration = await Promise.race([painted(), isOver]);
			await wait(SETTLE_MS);
			return { duration, ...(await memoryOf(desktop, child.pid)) };
		} finally {
			isOver.catch(() => {});
			if (child.exitCode === null) process.kill(-child.pid);
			await exited;
			await wait(SETTLE_MS);
		}
	};
	const folder = mkdtempSync(join(HOME, "empty-"));
	writeFileSync(join(folder, "index.html"), EMPTY_PAGE);
	writeFileSync(join(folder, "bridge.js"), "");
	const { buildNodeScript } = await load("testing/buildScripts.ts");
	const shellScript = await buildNodeScript("src/testing/holdShell.ts");
	const [ours, empty, bare] = [[], [], []];
	for (let round = 0; round <= rounds(3); round++) {
		const profile = join(HOME, "bare");
		const flags = ["--no-first-run", "--no-sandbox", "--password-store=basic", "--window-size=1600,1000"];
		const page = `--app=data:text/html,${EMPTY_PAGE}`;
		const measured = [
			await time(process.execPath, ["scripts/start.mjs"]),
			await time(process.execPath, [shellScript, folder], RED),
			await time("chromium", [...flags, "--window-position=0,0", `--user-data-dir=${profile}`, page], RED),
		];
		if (round === 0) continue; // builds, and makes the profiles
		for (const [index, list] of [ours, empty, bare].entries()) list.push(measured[index]);
	}
	const middle = (list, key) => median(list.map((one) => one[key]));
	const [started, emptyStarted, bareStarted] = [ours, empty, bare].map((list) => middle(list, "duration"));
	compare("start to the painted splash", started, bareStarted, "ms", "at most 1.5");
	compare("the shell's start alone, with an empty window", emptyStarted, bareStarted, "ms", "at most 1.5");
	const [taken, emptyTaken, bareTaken] = [ours, empty, bare].map((list) => middle(list, "browser"));
	compare("memory of the browser, one empty window", emptyTaken, bareTaken, "MB", "at most 40 MB more");
	compare("memory of the browser, overlay and control panel", taken, bareTaken, "MB", "none");
	compare("memory of the main process", middle(ours, "main"), middle(empty, "main"), "MB", "none");
}

const START_LIMIT_MS = 20_000;
const SETTLE_MS = isQuick ? 200 : 3000;
const RED = 0xff0000;
const EMPTY_PAGE = "<title>Empty</title><body style='background:red'>";

/** The colour in the middle of the screen, where every first window stands. */
function openPixel(display) {
	return new Promise((resolve, reject) => {
		const client = x11.createClient({ display }, (error, opened) => {
			if (error) return reject(error);
			const { root, pixel_width: width, pixel_height: height } = opened.screen[0];
			const read = (done) =>
				opened.client.GetImage(2, root, width >> 1, height >> 1, 1, 1, 0xffffffff, (failure, image) =>
					done(failure ? 0 : image.data.readUInt32LE(0) & 0xffffff),
				);
			resolve(() => new Promise(read));
		});
		client.on("error", reject);
	});
}

/**
 * Shared pages count in parts, so that the sum is what the programs really take. Their files don't count: how much of
 * those is shared depends on who else runs a browser.
 */
async function memoryOf(desktop, pid) {
	const sum = async (pids) => {
		let total = 0;
		for (const one of pids) {
			const text = await desktop.run("cat", `/proc/${one}/smaps_rollup`).catch(() => "");
			for (const [, size] of text.matchAll(/^Pss_(?:Anon|Shmem):\s+(\d+)/gm)) total += Number(size);
		}
		return total / 1024;
	};
	const list = await desktop.run("ps", "-o", "pid=,args=", "-p", [pid, ...descendants(pid)].join());
	const programs = list.split("\n").map((line) => line.trim().split(/\s+/));
	const isBrowser = ([, program]) => program.includes("chrom");
	return {
		browser: await sum(programs.filter(isBrowser).map(([id]) => id)),
		main: await sum(programs.filter((one) => !isBrowser(one)).map(([id]) => id)),
	};
}
