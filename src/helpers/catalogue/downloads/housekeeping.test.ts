/*
 * Tries the sweeping, the claims on parts and the counting of disk space in real temporary
 * folders. Ages are set through file times instead of waiting. Claims and reserved space outlast a
 * single call, so the tests release or finish what they hold before they look at the end state.
 */
import {
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	truncateSync,
	utimesSync,
	writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	checkDiskSpace,
	claimPartial,
	cleanupStaleDownloads,
	discardPartials,
	fetchWithSpace,
	requireSpace,
} from "./housekeeping.ts";

const DAY = 24 * 60 * 60 * 1000;

test("only what nobody will finish is swept away", async () => {
	const folder = temporaryFolder();
	const leave = (name: string, days: number, sidecar?: string) => {
		const path = join(folder, name);
		// These become folders with something inside, so removing one has to be recursive. The age
		// is set last, since creating an entry would renew the folder's time.
		if (name.startsWith("temp-")) mkdirSync(join(path, "inside"), { recursive: true });
		else writeFileSync(path, "bytes");
		if (sidecar !== undefined) writeFileSync(`${path}.json`, sidecar);
		utimesSync(path, (Date.now() - days * DAY) / 1000, (Date.now() - days * DAY) / 1000);
	};
	// With a readable sidecar a part may be 13 days old but not 15; without one, 0.9 days but not
	// 1.1.
	leave("young.tmp", 13, "{}");
	leave("old.tmp", 15, "{}");
	leave("broken.tmp", 2, "{");
	leave("alone.tmp", 0.9);
	leave("forgotten.tmp", 1.1);
	// As old as the one that goes: only the claim below keeps it.
	leave("written.tmp", 15, "{}");
	leave("temp-extract-x", 2);
	leave("temp-vulkan-x", 2);
	leave("model.gguf", 100);
	const release = await claimPartial(join(folder, "written.tmp"));
	await cleanupStaleDownloads(folder);
	// Also removes the lock file, which would otherwise appear in the listing.
	release();
	const kept = ["alone.tmp", "model.gguf", "temp-vulkan-x"];
	const withSidecars = ["written.tmp", "written.tmp.json", "young.tmp", "young.tmp.json"];
	expect(readdirSync(folder).sort()).toEqual([...kept, ...withSidecars]);
	await cleanupStaleDownloads(join(folder, "missing"));
});

// 1.2 times the size is about 3446MB, and a part counts towards it: 2500MB + 1000MB is enough,
// 2000MB + 1000MB isn't. `null` means that nothing was refused.
test.each([
	["too little", 0, 3_000_000_000, "only 3000MB"],
	["room for the rest of a started download", 2_500_000_000, 1_000_000_000, null],
	["no room for the rest either", 2_000_000_000, 1_000_000_000, "only 3000MB"],
])("%s", async (_case, partBytes, availableBytes, found) => {
	const file = join(temporaryFolder(), "model.gguf");
	writeFileSync(`${file}.tmp`, "");
	truncateSync(`${file}.tmp`, partBytes); // sparse
	const check = async (_folder: string, bytes: number) => ({ ok: availableBytes >= bytes, availableBytes });
	const asking = requireSpace(file, 1.2 * 2_871_743_520, { check });
	const message = await asking.then(() => null, errorMessage);
	expect(message).toBe(found && `Not enough disk space. Need ~3446MB, ${found} available.`);
});

test("a download fits beside those that are on their way", async () => {
	const folder = temporaryFolder();
	const { availableBytes } = await checkDiskSpace(folder, 0);
	let finish = () => {};
	const file = new Promise<void>((resolve) => (finish = resolve));
	// Stays pending and writes nothing, so only its reservation can stand in the way of the
	// second: together they ask for 1.2 times the free space.
	const first = fetchWithSpace(join(folder, "first"), availableBytes * 0.6, undefined, () => file);
	const fetchSecond = () =>
		fetchWithSpace(join(folder, "second"), availableBytes * 0.6, undefined, async () => "path");
	await expect(fetchSecond()).rejects.toThrow("Not enough disk space");
	finish();
	await first;
	expect(await fetchSecond()).toBe("path");
});

test("of all that downloads have left, only what is being written stays", async () => {
	const folder = temporaryFolder();
	for (const name of ["model.bin", "stopped.bin.tmp", "stopped.bin.tmp.json", "running.bin.tmp"]) {
		writeFileSync(join(folder, name), "bytes");
	}
	const release = await claimPartial(join(folder, "running.bin.tmp"));
	await discardPartials(folder);
	release();
	expect(readdirSync(folder)).toEqual(["model.bin", "running.bin.tmp"]);
});

test("a part that another running application writes is left to it", async () => {
	const part = join(temporaryFolder(), "model.gguf.tmp");
	// The parent process is certainly a different one and normally still running, so its lock has
	// to be respected.
	writeFileSync(`${part}.lock`, String(process.ppid));
	await expect(claimPartial(part)).rejects.toMatchObject({ code: "ERR_DOWNLOADED_ELSEWHERE" });
	// After 100 seconds without renewal the lock counts as abandoned, even though a process with
	// that number exists.
	const longAgo = Date.now() / 1000 - 100; // its number may belong to somebody else now
	utimesSync(`${part}.lock`, longAgo, longAgo);
	const release = await claimPartial(part);
	expect(readFileSync(`${part}.lock`, "utf8")).toBe(String(process.pid));
	release();
	expect(existsSync(`${part}.lock`)).toBe(false);
});

test("a disk that can't be measured refuses nothing", async () => {
	expect(await checkDiskSpace("/nowhere", 1e18)).toMatchObject({ ok: true });
	expect(await checkDiskSpace("/", 1e18)).toMatchObject({ ok: false, availableBytes: expect.any(Number) });
});
