import { join } from "node:path";
import { build, type Rollup } from "vite";

const scripts = new Map<string, Promise<string>>();

/** A script of ours as pages get it: one file without imports. `file` counts from the project's folder. */
export function buildPageScript(file: string): Promise<string> {
	const script = scripts.get(file) ?? bundle(file);
	scripts.set(file, script);
	return script;
}

async function bundle(file: string): Promise<string> {
	const result = (await build({
		configFile: false,
		logLevel: "error",
		build: {
			write: false,
			minify: false,
			rollupOptions: { input: join(process.cwd(), file), output: { format: "iife" } },
		},
	})) as Rollup.RollupOutput;
	return result.output[0].code;
}
