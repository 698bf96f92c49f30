import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";

/** Compiles a helper program with the libraries that its first line names, and takes no warning. */
export function compileHelper(name: string, target: string) {
	const source = `resources/native/${name}.c`;
	const libraries = /^\/\/ libs:(.*)$/m.exec(readFileSync(source, "utf8"))?.[1]?.match(/\S+/g) ?? [];
	execFileSync("gcc", ["-Wall", "-Werror", "-o", target, source, ...libraries]);
}
