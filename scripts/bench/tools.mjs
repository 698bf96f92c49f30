// What the subjects share.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { runnerImport } from "vite";

/** One round and small stores: shows that a subject works, and nothing of how quick anything is. */
export const isQuick = process.argv.includes("--quick");

/** A module of `src`. */
export const load = async (file) =>
	(await runnerImport(join(process.cwd(), "src", file), { configFile: false, logLevel: "error" })).module;

export const median = (values) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)];

/** What stands behind the program's name, which may hold blanks itself. */
export const stateOf = (pid) => {
	try {
		return readFileSync(`/proc/${pid}/stat`, "utf8").split(") ").at(-1).split(" ");
	} catch {
		return []; // it has ended
	}
};
export function descendants(pid) {
	const children = readdirSync("/proc").filter((name) => Number(stateOf(name)[1]) === pid);
	return children.flatMap((child) => [child, ...descendants(Number(child))]);
}
