import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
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
	const path = join(process.cwd(), "dist", "testing", basename(file).replace(/\.ts$/, ".js"));
	const code = await bundle(file, { ssr: join(process.cwd(), file), target: "node20" });
	replaceFile(path, code);
	return path;
}

/** In one go: an application of another worker may be reading it just now. */
export function replaceFile(path: string, content: string | Uint8Array): void {
	mkdirSync(dirname(path), { recursive: true });
	const part = `${path}.${process.pid}`;
	writeFileSync(part, content);
	renameSync(part, path);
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
