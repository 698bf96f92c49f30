import { basename, join } from "node:path";
import { build, type Rollup } from "vite";

const scripts = new Map<string, Promise<string>>();

/** A script of ours as pages get it: one file without imports. `file` counts from the project's folder. */
export function buildPageScript(file: string): Promise<string> {
	const script = scripts.get(file) ?? bundle(file);
	scripts.set(file, script);
	return script;
}

/** A program of ours that Node can run: packages stay outside, so that it must lie in the project's folder. */
export async function buildNodeScript(file: string): Promise<string> {
	const outDir = join(process.cwd(), "dist", "testing");
	await build({
		configFile: false,
		logLevel: "error",
		build: {
			ssr: join(process.cwd(), file),
			outDir,
			emptyOutDir: false,
			target: "node20",
			rollupOptions: { output: { codeSplitting: false } },
		},
	});
	return join(outDir, basename(file).replace(/\.ts$/, ".js"));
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
