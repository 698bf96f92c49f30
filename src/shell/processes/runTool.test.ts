import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { askTool, createRunTool, runTool } from "./runTool.ts";

test("a text goes in and comes out, in an environment of its own", async () => {
	const run = createRunTool({ ...process.env, NAME: "one" });
	const script = ["-c", 'cat; printf "$NAME"; echo trouble >&2; exit 3'];
	const options = { timeoutMs: 10_000, input: "Grüße " };
	expect(await run("sh", script, options)).toEqual({ code: 3, stdout: "Grüße one", stderr: "trouble\n" });
	const other = { ...options, env: { ...process.env, NAME: "two" } };
	expect((await run("sh", script, other)).stdout).toBe("Grüße two");
});

test.each([
	["printed", "echo ' a '", "a"],
	["nothing printed", "echo", null],
	["an answer and a failure", "echo a; exit 1", null],
])("asked for a word: %s", async (_case, script, expected) => {
	expect(await askTool(runTool, "sh", ["-c", script], { timeoutMs: 10_000 })).toBe(expected);
});

test("a tool that leaves another one behind has ended with its first process", async () => {
	const options = { timeoutMs: 10_000, isOutputIgnored: true };
	expect(await runTool("sh", ["-c", "sleep 11 & exit 0"], options)).toMatchObject({ code: 0 });
});

test.each([
	["at once", 0, false],
	["after it was asked to end", 10_000, true],
])("a run that is given up is ended %s", async (_case, graceMs, isAsked) => {
	const folder = temporaryFolder();
	const [started, asked] = [join(folder, "started"), join(folder, "asked")];
	const script = `trap 'echo > ${asked}; exit' TERM; echo $$ > ${started}; while :; do sleep 0.02; done`;
	const giveUp = new AbortController();
	const { signal } = giveUp;
	const run = runTool("sh", ["-c", script], { timeoutMs: null, graceMs, signal });
	await expect.poll(() => existsSync(started) && readFileSync(started, "utf8")).toMatch(/\d\n/);
	giveUp.abort(new Error("Not wanted any more"));
	await expect(run).rejects.toThrow("Not wanted any more");
	const pid = Number(readFileSync(started, "utf8"));
	await expect.poll(() => existsSync(`/proc/${pid}`)).toBe(false);
	expect(existsSync(asked)).toBe(isAsked);
	await expect(runTool("sh", ["-c", script], { timeoutMs: null, signal })).rejects.toThrow("Not wanted");
});
