import { resolve } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** Always the same files: an application that starts just now must find them. */
const emptyOutDir = false;

const addressIn = (name: string) => (process.env[name] ?? "").trim().replace(/\/+$/, "");
const BUILD_ADDRESSES = {
	openAi: addressIn("CORVALEN_OPENAI_BASE_URL"),
	transcription: addressIn("CORVALEN_TRANSCRIPTION_BASE_URL"),
};

export default defineConfig({
	define: { BUILD_ADDRESSES: JSON.stringify(BUILD_ADDRESSES) },
	root: "src/renderer",
	plugins: [react(), tailwindcss()],
	builder: {},
	build: { outDir: "../../dist/page", emptyOutDir: true },
	environments: {
		main: {
			consumer: "server",
			build: {
				outDir: "../../dist/main",
				emptyOutDir,
				ssr: true,
				target: "node20",
				sourcemap: true,
				rollupOptions: {
					input: [
						"src/main/main.ts",
						"src/helpers/chat/searchWorker.ts",
						"src/helpers/store/mirror/mirrorWorker.ts",
						"src/helpers/store/schema/updateWorker.ts",
						"src/workers/onnxWorker.ts",
					],
					output: { chunkFileNames: "[name].js" },
				},
			},
		},
		bridge: {
			consumer: "client",
			build: {
				outDir: "../../dist/bridge",
				emptyOutDir,
				rollupOptions: {
					input: resolve("src/renderer/bridge/pageScript.ts"),
					output: { format: "iife", entryFileNames: "page.js" },
				},
			},
		},
	},
});
