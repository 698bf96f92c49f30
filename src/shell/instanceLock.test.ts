import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { InstanceLock } from "./instanceLock.ts";

let folder: string;
const locks: InstanceLock[] = [];
const newLock = (onSecond: (argv: string[]) => void = () => {}) => {
	const lock = new InstanceLock("linux", onSecond);
	locks.push(lock);
	return lock;
};
beforeEach(() => {
	folder = join(mkdtempSync(join(tmpdir(), "corvalen-lock-")), "a folder with a long name ".repeat(6));
});
afterEach(() => {
	for (const lock of locks.splice(0)) lock.release();
	rmSync(join(folder, ".."), { recursive: true, force: true });
});

test("a second instance is refused, and the first one learns its command line", async () => {
	const heard = new Promise<string[]>((resolve) => {
		expect(newLock(resolve).take(folder, [])).toBe(true);
	});
	expect(newLock().take(folder, ["node", "corvalen://auth?code=ü"])).toBe(false);
	expect(await heard).toEqual(["node", "corvalen://auth?code=ü"]);
});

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
	rmSync(join(folder, "instance.socket"));
	mkdirSync(join(folder, "instance.socket"));
	lock.release();
	expect(newLock().take(folder, [])).toBe(true);
});

test("where nobody can hold a lock, nobody is refused", () => {
	expect(newLock().take("/proc", [])).toBe(true);
	mkdirSync(join(folder, "instance.socket"), { recursive: true }); // stays, as a socket does on a read-only disk
	expect(newLock().take(folder, [])).toBe(true);
});
