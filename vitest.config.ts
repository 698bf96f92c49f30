import { defineConfig } from "vitest/config";

/** Only what hangs reaches it, however busy the computer is. */
const testTimeout = 120_000;
const globalSetup = "src/testing/temporaryFolders.ts";
const exclude = ["**/*.real.test.ts"];
/** Since Node 25 it has an empty `localStorage` of its own, which stands before that of the pages in tests. */
const execArgv = "localStorage" in globalThis ? ["--no-experimental-webstorage"] : [];

export default defineConfig({
	test: {
		silent: "passed-only",
		setupFiles: "src/testing/patience.ts",
		expect: { poll: { timeout: 30_000 } }, // as there
		projects: [
			{
				extends: true,
				test: {
					name: "fast-main",
					globalSetup,
					isolate: false,
					testTimeout,
					include: [
						"src/{bridge,config,helpers,locales,main,models,shell,utils,types,workers}/**/*.test.ts",
						"scripts/**/*.test.mjs",
					],
					exclude,
				},
			},
			{
				extends: true,
				test: {
					name: "fast-page",
					globalSetup,
					pool: "threads",
					execArgv,
					testTimeout,
					include: ["src/{renderer,testing}/**/*.test.{ts,tsx}"],
					exclude,
				},
			},
			{
				extends: true,
				test: {
					name: "real",
					globalSetup,
					include: ["src/**/*.real.test.ts"],
					sequence: { groupOrder: 1 },
					pool: "forks",
					maxWorkers: 2,
					isolate: false,
					testTimeout,
					hookTimeout: testTimeout,
				},
			},
		],
	},
});
