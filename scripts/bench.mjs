// npm run bench [name …]: ratios, each against its raw cost measured in the same run. Every file of scripts/bench that
// exports `run` is one subject. With "-- --quick" they only show that they work.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { ensureTestPrograms } from "./desktopTool.mjs";
import { prepare, root, say, stop } from "./setup.mjs";

await Promise.all([ensureTestPrograms("What people wait for is measured with real programs."), prepare()]);
process.chdir(root);
process.env.CORVALEN_LOG_LEVEL ||= "fatal"; // a subject that fails throws
const folder = join(root, "scripts", "bench");
const files = readdirSync(folder).sort();
const modules = await Promise.all(files.map((file) => import(pathToFileURL(join(folder, file)).href)));
const subjects = modules.filter(({ run }) => run);
const wanted = process.argv.slice(2).filter((word) => !word.startsWith("--"));
const unknown = wanted.filter((word) => !subjects.some(({ name }) => name === word));
if (unknown.length > 0) {
	const names = subjects.map(({ name }) => name).join(" ");
	stop(`There is nothing to measure by the name of ${unknown.join(", ")}.`, `npm run bench ${names}`);
}
let hasFailed = false;
for (const { name, run } of subjects) {
	if (wanted.length > 0 && !wanted.includes(name)) continue;
	say(`\n— ${name}`);
	try {
		await run(say);
	} catch (error) {
		hasFailed = true;
		say(`failed: ${error.stack}`);
	}
}
process.exit(hasFailed ? 1 : 0);
