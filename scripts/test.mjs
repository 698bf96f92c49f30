// npm test [-- FILE …]: everything a fresh clone needs, then all checks and tests, or the tests of these files or folders
// alone; ends with the sum of both test runs.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ensureTestPrograms } from "./desktopTool.mjs";
import { prepare, root, say, speechEngine } from "./setup.mjs";

await Promise.all([ensureTestPrograms("The tests use real programs."), prepare()]);
await speechEngine.ensure();

const files = process.argv.slice(2);
const reports = mkdtempSync(join(tmpdir(), "corvalen-test-"));
const failed = [];
const step = (name, command, args) => {
	say(`\n— ${name}`);
	const result = spawnSync(command, args, { cwd: root, stdio: "inherit" });
	if (result.status !== 0) failed.push(name);
};
const tests = (kind, projects, ...more) =>
	step(`${kind} tests`, "npx", [
		"vitest",
		"run",
		"--project",
		projects,
		"--reporter=default",
		"--reporter=json",
		`--outputFile.json=${join(reports, `${kind}.json`)}`,
		...more,
		...(files.length > 0 ? ["--passWithNoTests", ...files] : []), // they belong to one of both runs
	]);

if (files.length === 0) {
	step("format", "npx", ["biome", "check"]);
	step("lint", "npm", ["run", "--silent", "lint"]);
	step("types", "npm", ["run", "--silent", "types"]);
	step("unused code", "npx", ["knip"]);
}
tests("fast", "fast-*");
// A key or a picture may come late on a busy computer. Whatever needed a second try is named at the end, with its reason.
tests("real", "real", ...(files.length === 0 ? ["--retry=1"] : []));

const sum = { passed: 0, failed: 0 };
for (const kind of ["fast", "real"]) {
	try {
		const report = JSON.parse(readFileSync(join(reports, `${kind}.json`), "utf8"));
		sum.passed += report.numPassedTests;
		sum.failed += report.numFailedTests;
		for (const { fullName, status, failureMessages } of report.testResults.flatMap(
			({ assertionResults }) => assertionResults,
		))
			if (status === "passed" && failureMessages.length > 0)
				say(`\nPassed at the second try only: ${fullName}\n${failureMessages.join("\n")}`);
	} catch (error) {
		failed.push(`${kind} tests (no report: ${error.message})`);
	}
}
rmSync(reports, { recursive: true });
if (sum.passed + sum.failed === 0) failed.push(`no tests found in ${files.join(", ")}`);
if (failed.length > 0) say(`\nFailed: ${failed.join(", ")}`);
say(`\n${sum.passed} passed, ${sum.failed} failed`);
process.exit(failed.length > 0 || sum.failed > 0 ? 1 : 0);
