import { resolve } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { build } from "vite";

/** Puts the page of parts beside the application's own, from where its windows can load it. Answers its name there. */
export async function buildGallery(): Promise<string> {
	const name = "gallery.html";
	const root = resolve("src/testing/gallery");
	await build({
		configFile: false,
		logLevel: "error",
		root,
		publicDir: false,
		plugins: [react(), tailwindcss()],
		build: {
			outDir: resolve("dist/page"),
			emptyOutDir: false,
			rollupOptions: { input: resolve(root, name) },
		},
	});
	return name;
}
