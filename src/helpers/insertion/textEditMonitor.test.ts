import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { RunTool } from "#shell/processes/runTool.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { TextEditMonitor } from "./textEditMonitor.ts";

const NOWHERE = { appPath: "/nowhere", resourcesPath: null };

/** A monitor whose watcher is this script, and what it has told so far. */
function startMonitor(script: string, { name = "linux-text-monitor", platform = "linux" } = {}) {
	const appPath = temporaryFolder();
	const folder = join(appPath, "resources", "bin");
	mkdirSync(folder, { recursive: true });
	writeFileSync(join(folder, name), script, { mode: name.endsWith(".py") ? 0o644 : 0o755 });
	const monitor = new TextEditMonitor({ appPath, resourcesPath: null }, platform);
	const told: string[] = [];
	monitor.on("text-edited", ({ originalText, newFieldValue }) =>
		told.push(`${originalText} → ${newFieldValue}`),
	);
	return { monitor, told };
}
const END = "printf 'CHANGED:end\\n'; exec sleep 20";

test.each([
	["text", "printf 'CHANGED:one two\\r\\n'", ["a → one two"]],
	["a value in two pieces", "printf 'CHANGED:on'; sleep 0.1; printf 'e\\n'", ["a → one"]],
	["an empty field", "printf 'CHANGED:\\n\\n'", ["a → "]],
	["lines, encoded", `echo CHANGED_B64:${Buffer.from("grün\nblau").toString("base64")}`, ["a → grün\nblau"]],
	["what can't be decoded, or isn't known", "printf 'CHANGED_B64:***\\nHELLO\\n'", []],
	["what it was given", 'read -r text; printf "CHANGED:%s\\n" "$text"', ["a → a"]],
])("a watcher tells %s", async (_case, script, expected) => {
	const { monitor, told } = startMonitor(`#!/bin/sh\n${script}\n${END}`);
	monitor.startMonitoring("a");
	await expect.poll(() => told).toEqual([...expected, "a → end"]);
	monitor.stopMonitoring();
});

test("half a value, and all that comes after the end, is no correction", async () => {
	const { monitor, told } = startMonitor(
		`#!/bin/sh\nread -r text\n[ $text = b ] && { ${END}; }\n[ $text = c ] && printf 'CHANGED:ha' || printf 'NO_VALUE\\nCHANGED:late\\n'`,
	);
	for (const text of ["a", "c", "b"]) {
		monitor.startMonitoring(text);
		await new Promise((next) => setTimeout(next, 200));
	}
	await expect.poll(() => told).toEqual(["b → end"]);
	monitor.stopMonitoring();
});

test("a new text ends the watch over the one before, and its time ends its own", async () => {
	const { monitor, told } = startMonitor(
		'#!/bin/sh\nread -r text\nwhile sleep 0.05; do printf "CHANGED:%s\\n" "$text"; done',
	);
	monitor.startMonitoring("a");
	await expect.poll(() => told.length).toBeGreaterThan(0);
	monitor.startMonitoring("b");
	told.length = 0;
	await expect.poll(() => told.length).toBeGreaterThan(0);
	expect(new Set(told)).toEqual(new Set(["b → b"]));
	monitor.startMonitoring("c", 300);
	const isSilent = async () => {
		const { length } = told;
		await new Promise((next) => setTimeout(next, 200));
		return told.length === length;
	};
	await expect.poll(isSilent).toBe(true);
});

test("a script takes the program's place", async () => {
	const { monitor, told } = startMonitor('print("CHANGED:one", flush=True)', {
		name: "linux-text-monitor.py",
	});
	monitor.startMonitoring("a");
	await expect.poll(() => told).toEqual(["a → one"]);
	monitor.stopMonitoring();
});

test.each([
	[
		"the field is read again and again",
		7,
		["", "", "pasted", "pasted", "changed", "changed", null],
		["changed"],
	],
	["a field that stays empty is given up", 7, ["", "", "", ""], []],
	["without its program nothing is asked", null, [], []],
])("macOS without our watcher: %s", async (_case, targetPid, answers, expected) => {
	const left = ["prepared", ...answers];
	const run: RunTool = async () => {
		const answer = left.shift();
		return { code: typeof answer === "string" ? 0 : 1, stdout: `${answer}\n`, stderr: "refused" };
	};
	const monitor = new TextEditMonitor(NOWHERE, "darwin", run, async () => {});
	const told: string[] = [];
	monitor.on("text-edited", ({ newFieldValue }) => told.push(newFieldValue));
	monitor.startMonitoring("pasted", undefined, { targetPid });
	await expect.poll(() => left.length).toBe(targetPid === null ? 1 : 0);
	expect(told).toEqual(expected);
});
