import { defineConfig } from "vitest/config";

export default defineConfig({
	test: {
		projects: [
			{
				test: {
					name: "fast",
					silent: "passed-only",
					include: ["src/**/*.test.{ts,tsx}"],
					exclude: ["**/*.real.test.ts"],
				},
			},
			{
				test: {
					name: "real",
					include: ["src/**/*.real.test.ts"],
					sequence: { groupOrder: 1 },
					pool: "forks",
					maxWorkers: 1,
					isolate: false,
					fileParallelism: false,
					testTimeout: 30_000,
				},
			},
		],
	},
});
