import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { type BuildOptions, build, type Rollup } from "vite";

const scripts = new Map<string, Promise<string>>();

/** A script of ours as pages get it: one file without imports. `file` counts from the project's folder. */
export function buildPageScript(file: string): Promise<string> {
	const script = scripts.get(file) ?? bundle(file);
	scripts.set(file, script);
	return script;
}

/** A program of ours that Node can run: packages stay outside, so that it must lie in the project's folder. */
export async function buildNodeScript(file: string): Promise<string> {
	const folder = join(process.cwd(), "dist", "testing");
	const path = join(folder, basename(file).replace(/\.ts$/, ".js"));
	const code = await bundle(file, { ssr: join(process.cwd(), file), target: "node20" });
	mkdirSync(folder, { recursive: true });
	const part = `${path}.${process.pid}`;
	writeFileSync(part, code);
	renameSync(part, path); // another worker may start it just now
	return path;
}

async function bundle(file: string, options: BuildOptions = {}): Promise<string> {
	const result = (await build({
		configFile: false,
		logLevel: "error",
		build: {
			write: false,
			minify: false,
			rollupOptions: {
				input: join(process.cwd(), file),
				output: options.ssr ? { codeSplitting: false } : { format: "iife" },
			},
			...options,
		},
	})) as Rollup.RollupOutput;
	return result.output[0].code;
}
