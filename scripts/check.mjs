// npm run check [folder]: the quick checks, side by side; of a folder, its tests alone.
import { spawn } from "node:child_process";
import { ensurePackages, root, say } from "./setup.mjs";

const folder = process.argv.slice(2);
await ensurePackages(); // npx would fetch strangers of the same name

/** Answers whether it passed. What it prints comes in one piece, and only when it didn't. */
const run = (name, command, args) =>
	new Promise((resolve) => {
		const startedAt = performance.now();
		const child = spawn(command, args, { cwd: root, stdio: ["ignore", "pipe", "pipe"] });
		let output = "";
		for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
		child.on("close", (code) => {
			const seconds = ((performance.now() - startedAt) / 1000).toFixed(1);
			say(`${code === 0 ? "ok    " : "FAILED"} ${name}, ${seconds} s`);
			if (code !== 0) say(output);
			resolve(code === 0);
		});
	});

const checks = [
	["format", "npx", ["biome", "check"]],
	["lint", "npm", ["run", "--silent", "lint"]],
	["types", "npm", ["run", "--silent", "types"]],
	["unused code", "npx", ["knip"]],
];
/** Tests begin once the processor is free again: some of them wait for things that need it. */
const areStaticChecksFine = (await Promise.all(checks.map((check) => run(...check)))).every(Boolean);
const tests = ["vitest", "run", "--project", "fast-*", "--reporter=minimal", ...folder];
const areTestsFine = await run("tests", "npx", tests);
process.exit(areStaticChecksFine && areTestsFine ? 0 : 1);
