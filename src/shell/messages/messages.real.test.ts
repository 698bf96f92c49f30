/*
 * Drives a running shell from both ends: the tests register handlers or send on the shell's side,
 * and page.run carries out script in a page that uses appBridge. The tests share one shell but
 * open windows of their own. A handler has to be removed before another test registers one, since
 * a channel takes only one at a time.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Page } from "#shell/browser/page.ts";
import { startShell, type TestShell } from "#testing/testShell.ts";
import type { ShellWindow } from "#types/shell.ts";

let running: TestShell;
beforeAll(async () => {
	running = await startShell();
});
afterAll(() => running.end());

const openWindow = async (): Promise<ShellWindow> => {
	const window = running.shell.windows.create({ width: 400, height: 300 });
	await window.page.loadApp();
	return window;
};
/**
 * Leaves out the page, so that a test's handler sees just what the page passed.
 */
const handle = (handler: (...args: never[]) => unknown) =>
	running.shell.messages.handle("test-ask", (_page, ...args) => handler(...args));

test("values cross both ways as they are", async () => {
	const { page } = await openWindow();
	// The pattern has 5 letters and fits 200,000 times, so the last byte is the "d", 100. A lost
	// or shifted piece would change the length or that byte.
	const large = Buffer.alloc(1_000_000, "sound");
	let received: unknown[] = [];
	const remove = handle((...args) => {
		received = args;
		return [undefined, null, Number.POSITIVE_INFINITY, large];
	});
	// The values are judged inside the page, so that only booleans and numbers depend on the way
	// back through run.
	const kinds = await page.run(`(async () => {
		const [absent, none, endless, bytes] = await appBridge.ask("grüße", undefined, null, new Uint8Array([1, 2]).buffer);
		return [absent === undefined, none === null, endless === Infinity, bytes instanceof Uint8Array, bytes.length, bytes[999_999]];
	})()`);
	remove();
	expect(kinds).toEqual([true, true, true, true, large.length, large.at(-1)]);
	expect(received.slice(0, 3)).toStrictEqual(["grüße", undefined, null]);
	expect([...(received[3] as Uint8Array)]).toEqual([1, 2]);
});

test("a failure arrives with its message and code", async () => {
	const { page } = await openWindow();
	const failure = () =>
		page.run(`appBridge.ask().catch((error) => [error instanceof Error, error.message, error.code ?? null])`);
	// An error without a code has none in the page either; the script turns that into null.
	expect(await failure()).toEqual([true, 'No handler registered for "test-ask"', null]);
	const remove = handle(() => {
		throw Object.assign(new Error("no room left"), { code: "ENOSPC" });
	});
	expect(await failure()).toEqual([true, "no room left", "ENOSPC"]);
	remove();
});

test("events sent at once come before the reply, those of the next turn after it", async () => {
	const window = await openWindow();
	const remove = handle(() => {
		// The handler runs up to its end before the reply is written, so this is ahead of it in
		// the page's stream. The reply needs no further turn of the event loop, which puts it
		// before setImmediate.
		window.page.send("test-news", "at once");
		setImmediate(() => window.page.send("test-news", "next turn"));
		return "reply";
	});
	// Only a piece of news can resolve this, and only as the third entry. If the reply came last,
	// the promise would stay open and the test would fail by time.
	const order = await window.page.run(`new Promise((resolve) => {
		const order = [];
		appBridge.onNews((value) => { order.push(value); if (order.length === 3) resolve(order); });
		appBridge.ask().then((value) => order.push(value));
	})`);
	remove();
	expect(order).toEqual(["at once", "reply", "next turn"]);
});

test("an event for one page waits in its place until somebody there listens, also through a reload and a crash", async () => {
	const window = running.shell.windows.create({ width: 400, height: 300 });
	const { page } = window;
	// Begins to listen with an empty list and waits until it equals the news given. The 0 at the
	// end keeps the remover that onNews returns from being the script's result.
	const expectNews = async (...news: string[]) => {
		await page.run(
			"window.heard = []; window.removeNews = appBridge.onNews((value) => heard.push(value)); 0",
		);
		await expect.poll(() => page.run("heard")).toEqual(news);
	};
	// Has to be called before whatever causes the load, or the event could pass unheard.
	const nextDocument = () => new Promise<void>((resolve) => void page.once("loaded", resolve));
	page.send("test-news", "before it has loaded");
	// A broadcast isn't kept for a page that nobody listens in yet: the first list expected below
	// lacks it.
	running.shell.windows.broadcast("test-news", "how things stood");
	await page.loadApp();
	// Its function says false, so this one is left out, while the news around it keeps its order.
	page.send("test-news", "nobody asked any more", () => false);
	page.send("test-news", "while it draws");
	await expectNews("before it has loaded", "while it draws");

	let isLoaded = nextDocument();
	// The old document still has its listener, yet what is sent from here on belongs to the next
	// one.
	page.reload();
	page.send("test-news", "as it reloads");
	await isLoaded;
	await expectNews("as it reloads");

	isLoaded = nextDocument();
	// Registered before the crash, so that the news is sent while no document is there. Nothing
	// here loads the page again; the shell does that itself.
	page.once("process-gone", () => page.send("test-news", "after its crash"));
	void (page as Page).call("Page.crash").catch(() => {}); // nobody is left to answer
	await isLoaded;
	await expectNews("after its crash");

	isLoaded = nextDocument();
	page.reload();
	page.send("test-news", "nobody wants it");
	await isLoaded;
	// Says that the page listens although no function for the news is there yet. What waited is
	// thereby handed over and lost, instead of being kept for a later onNews.
	await page.run("window.leaveScreen = appBridge.listens(); 0");
	await expectNews();
	// An empty list is also found when something is merely late. The stream keeps its order, so a
	// list with this alone shows that the earlier news never came.
	page.send("test-news", "news");
	await expect.poll(() => page.run("heard")).toEqual(["news"]);

	// With both the function and the declaration gone nobody listens, and news waits again.
	await page.run("removeNews(); leaveScreen()"); // another screen takes its place
	page.send("test-news", "while somebody signs in");
	await expectNews("while somebody signs in");
	window.destroy();
});

test("what a page is asked is answered at once, or not at all", async () => {
	const { page } = await openWindow();
	// The limit is a minute, so an undefined that comes quickly is due to the page or its stream
	// and not to the clock.
	const ask = (...numbers: number[]) => page.ask("test-sum", numbers, 60_000);
	const answerWith = (answerer: string) => page.run(`window.remove = appBridge.answerSum(${answerer}); 0`);
	expect(await ask(1, 2)).toBeUndefined();
	await answerWith("async (one, other) => one + other");
	expect(await ask(1, 2)).toBe(3);
	await answerWith("() => { throw new Error('a fault of the page') }");
	expect(await ask(1, 2)).toBeUndefined();
	// Takes away only the answerer added last, the one that throws. The first one is still there
	// and answers 2 + 2.
	await page.run("remove()");
	expect(await ask(2, 2)).toBe(4);
	await answerWith("() => new Promise(() => {})");
	// This promise never settles, so the limit of 10 ms ends the question.
	expect(await page.ask("test-sum", [], 10)).toBeUndefined();
	const unanswered = ask(1, 2);
	// The document goes with a question still open. It has to be settled then, long before its
	// limit.
	page.reload();
	expect(await unanswered).toBeUndefined();
});

test("an event for all windows reaches each of them complete and in its order", async () => {
	const pages = [(await openWindow()).page, (await openWindow()).page];
	for (const page of pages)
		await page.run("window.heard = []; appBridge.onNews((value) => heard.push(value)); 0");
	for (const page of pages) page.send("test-news", "before");
	// Large enough to need more than a moment, so that "after" would overtake it if the two went
	// separate ways.
	running.shell.windows.broadcast("test-news", ["größer", undefined, new Uint8Array(300_000).fill(7)]);
	for (const page of pages) page.send("test-news", "after");
	const heard =
		"[heard[0], heard[1][0], heard[1][1] === undefined, heard[1][2].length, heard[1][2].at(-1), heard[2]]";
	for (const page of pages) {
		expect(await page.run(heard)).toEqual(["before", "größer", true, 300_000, 7, "after"]);
	}
});

test("sends of three windows at once arrive complete and in order, each with its page", async () => {
	const windows = await Promise.all([openWindow(), openWindow(), openWindow()]);
	const frames = new Map<number, number[]>(windows.map(({ page }) => [page.id, []]));
	const remove = running.shell.messages.on("test-tell", (page, frame: Uint8Array) => {
		// Frame n is filled with n, so its first byte is its number. One of another length is
		// noted as -1 and spoils the list.
		frames.get(page.id)?.push(frame.length === 1600 ? (frame[0] ?? -1) : -1);
	});
	const sendFrames = `(async () => {
		for (let number = 0; number < 40; number++) {
			appBridge.tell(new Uint8Array(1600).fill(number));
			await new Promise((next) => setTimeout(next, 10));
		}
	})()`;
	await Promise.all(windows.map(({ page }) => page.run(sendFrames)));
	remove();
	const expected = Array.from({ length: 40 }, (_, number) => number);
	// Each page must have exactly 0 to 39 in order: a frame that is lost, doubled or noted under
	// another page shows in the lists.
	expect([...frames.values()]).toEqual([expected, expected, expected]);
});

test("a page has the frozen bridge and nothing else to send or listen with", async () => {
	const { page } = await openWindow();
	// Also finds properties that can't be enumerated. A name that was left over would stand behind
	// the true.
	const found = `[Object.isFrozen(appBridge), ...Object.getOwnPropertyNames(window).filter((name) => /corvalen/i.test(name))]`;
	expect(await page.run(found)).toEqual([true]);
});

test("subscriptions get what their form promises, until they are removed", async () => {
	const { page } = await openWindow();
	await page.run(`(() => {
		window.heard = [];
		const note = (name) => (...values) => heard.push([name, values.length, values.at(-1)]);
		appBridge.onNews(note("payload"));
		const remove = appBridge.onNews(note("removed"));
		remove(); remove();
		appBridge.onNews("no function")();
		appBridge.onSignal(note("signal"));
		appBridge.onRaw(note("raw"));
	})()`);
	for (const channel of ["test-news", "test-signal", "test-raw"]) page.send(channel, 7);
	// The signal's function gets no values, so at(-1) gives undefined, which comes back as null.
	// The raw one gets something ahead of the payload, hence 2.
	expect(await page.run("heard")).toEqual([
		["payload", 1, 7],
		["signal", 0, null],
		["raw", 2, 7],
	]);
});
