import { resolve } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { build, type Rollup } from "vite";
import { replaceFile } from "#testing/buildScripts.ts";

/** Puts the page of parts beside the application's own, from where its windows can load it. Answers its name there. */
export async function buildGallery(): Promise<string> {
	const name = "gallery.html";
	const root = resolve("src/testing/gallery");
	const { output } = (await build({
		configFile: false,
		logLevel: "error",
		root,
		publicDir: false,
		plugins: [react(), tailwindcss()],
		build: { write: false, rollupOptions: { input: resolve(root, name) } },
	})) as Rollup.RollupOutput;
	for (const file of output)
		replaceFile(resolve("dist/page", file.fileName), file.type === "chunk" ? file.code : file.source);
	return name;
}
