import { defineConfig } from "vitest/config";

const globalSetup = "src/testing/temporaryFolders.ts";

export default defineConfig({
	test: {
		silent: "passed-only",
		projects: [
			{
				extends: true,
				test: {
					name: "fast",
					globalSetup,
					include: ["src/**/*.test.{ts,tsx}"],
					exclude: ["**/*.real.test.ts"],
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
					maxWorkers: 1,
					isolate: false,
					fileParallelism: false,
					testTimeout: 30_000,
					hookTimeout: 30_000,
				},
			},
		],
	},
});
