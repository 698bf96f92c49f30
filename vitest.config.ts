import { defineConfig } from "vitest/config";

export default defineConfig({
	test: {
		silent: "passed-only",
		projects: [
			{
				extends: true,
				test: {
					name: "fast",
					include: ["src/**/*.test.{ts,tsx}"],
					exclude: ["**/*.real.test.ts"],
				},
			},
			{
				extends: true,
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
