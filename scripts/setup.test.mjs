/*
 * Runs replacePage() three times on one temporary page and sets all its parts back to 1970 between
 * builds, so that old parts survive only if a build renews their time.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { replacePage } from "./setup.mjs";

test("parts of a page stay for a day after a newer build has replaced them, however old they are", () => {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-test-"));
	onTestFinished(() => rmSync(folder, { recursive: true }));
	const page = join(folder, "page");
	const build = (...names) => {
		const next = join(folder, "next");
		mkdirSync(join(next, "assets"), { recursive: true });
		writeFileSync(join(next, "index.html"), "");
		for (const name of names) writeFileSync(join(next, "assets", name), "");
		replacePage(next, page);
	};
	const later = () => {
		for (const name of readdirSync(join(page, "assets"))) utimesSync(join(page, "assets", name), 0, 0);
	};
	build("one.js", "same.js");
	later();
	build("two.js", "same.js");
	expect(readdirSync(join(page, "assets"))).toEqual(["one.js", "same.js", "two.js"]);
	later();
	build("three.js");
	// The second build's list named two.js and same.js, so the third renewed both before clearing
	// up. one.js was no longer listed, kept its time of 1970 and went.
	expect(readdirSync(join(page, "assets"))).toEqual(["same.js", "three.js", "two.js"]);
});
