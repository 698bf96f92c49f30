// npm run bench [name …]: ratios, each against its raw cost measured in the same run. Every file of scripts/bench
// that exports `run` is one subject.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { prepare, root, say } from "./setup.mjs";

await prepare();
const wanted = process.argv.slice(2);
const folder = join(root, "scripts", "bench");
let hasFailed = false;
for (const file of readdirSync(folder).sort()) {
	const subject = await import(pathToFileURL(join(folder, file)).href);
	if (!subject.run || (wanted.length > 0 && !wanted.includes(subject.name))) continue;
	say(`\n— ${subject.name}`);
	try {
		await subject.run(say);
	} catch (error) {
		hasFailed = true;
		say(`failed: ${error.stack}`);
	}
}
process.exit(hasFailed ? 1 : 0);
