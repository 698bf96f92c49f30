/*
 * Tries the lock with real sockets and processes, with the platform fixed at "linux" so that a
 * socket file in the data folder is used. A holder that has to answer gets a process of its own
 * from startFirst, because take blocks its caller until the helper has ended and a holder in the
 * same process couldn't reply meanwhile. Locks made with newLock are released after each test,
 * before the folder goes.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { buildNodeScript } from "#testing/buildScripts.ts";
import { InstanceLock } from "./instanceLock.ts";

let folder: string;
const locks: InstanceLock[] = [];
const newLock = (onSecond: (argv: string[]) => void = () => {}) => {
	const lock = new InstanceLock("linux", onSecond);
	locks.push(lock);
	return lock;
};
beforeEach(() => {
	// The last part has 26 × 6 = 156 letters, too many for a socket address, so take only works by
	// naming the socket from within. The folder isn't there yet: take makes it.
	folder = join(mkdtempSync(join(tmpdir(), "corvalen-lock-")), "a folder with a long name ".repeat(6));
});
afterEach(() => {
	for (const lock of locks.splice(0)) lock.release();
	rmSync(join(folder, ".."), { recursive: true, force: true });
});

/** A first instance in a process of its own. What it does once it has the lock is code. */
async function startFirst(then: string): Promise<ChildProcess> {
	const script = await buildNodeScript("src/shell/instanceLock.ts");
	const code = `
		import { InstanceLock } from ${JSON.stringify(script)};
		const lock = new InstanceLock("linux", (heard) => process.send(heard));
		process.send(lock.take(process.argv[1], []));
		${then}`;
	const first = spawn(process.execPath, ["--input-type=module", "-e", code, folder], {
		stdio: ["ignore", "inherit", "inherit", "ipc"],
	});
	expect(await once(first, "message")).toContain(true);
	return first;
}

test("a second instance is refused, and the first one learns its command line", async () => {
	const first = await startFirst("setInterval(() => {}, 1000);");
	const heard: unknown[] = [];
	first.on("message", (argv) => heard.push(argv));
	// This blocks the event loop, so what the first one sends is heard only later. Waiting for the
	// disconnect below lets it arrive before the comparison.
	expect(newLock().take(folder, ["node", "corvalen://auth?code=ü"])).toBe(false);
	first.kill();
	await once(first, "disconnect");
	expect(heard).toEqual([["node", "corvalen://auth?code=ü"]]);
});

test.each(["process.exit()", 'process.kill(process.pid, "SIGKILL")'])(
	"whoever starts while the first one ends isn't sent away by one that no longer hears it: %s",
	async (end) => {
		// For half a second the system still accepts connections for the blocked process, but
		// nobody reads them. It then ends without an answer, and the helper has to try again.
		await startFirst(`Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500); ${end}`);
		expect(newLock().take(folder, [])).toBe(true);
	},
);

test("the lock is free again once the holder ended, also when it crashed", async () => {
	const first = newLock();
	expect(first.take(folder, [])).toBe(true);
	first.release();
	const here = process.cwd();
	process.chdir(folder);
	const crashed = createServer().listen("instance.socket");
	process.chdir(here); // from here the file stays behind when it is closed
	await new Promise((resolve) => void crashed.close(resolve));
	expect(newLock().take(folder, [])).toBe(true);
});

test("a lock that can't be removed keeps nobody from the end", () => {
	const lock = newLock();
	lock.take(folder, []);
	// A folder in the socket's place makes rmSync throw, in release as well as in the helper,
	// which then ends with LEFT_FOR_GOOD.
	rmSync(join(folder, "instance.socket"));
	mkdirSync(join(folder, "instance.socket"));
	lock.release();
	expect(newLock().take(folder, [])).toBe(true);
});

test("where nobody can hold a lock, nobody is refused", () => {
	// No socket can be made here and none is found, so take ends at its existsSync check.
	expect(newLock().take("/proc", [])).toBe(true);
	mkdirSync(join(folder, "instance.socket"), { recursive: true }); // stays, as a socket does on a read-only disk
	expect(newLock().take(folder, [])).toBe(true);
});
