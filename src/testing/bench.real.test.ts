/*
 * Runs the benchmark command in its quick mode, once for each subject in the folder, and checks
 * that no broken figure is printed.
 */
import { execFile } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { join, parse } from "node:path";
import { promisify } from "node:util";
import { expect, test } from "vitest";

const folder = "scripts/bench";
/**
 * A file counts by its source text: without exactly this export it gets no test.
 */
const isSubject = (file: string) =>
	readFileSync(join(folder, file), "utf8").includes("export async function run(");

test.each(
	readdirSync(folder)
		.filter(isSubject)
		.map((file) => parse(file).name),
)("npm run bench can measure %s", async (subject) => {
	const command = ["scripts/bench.mjs", "--quick", subject];
	const { stdout } = await promisify(execFile)(process.execPath, command);
	expect(stdout).not.toMatch(/NaN|Infinity|undefined/);
});
