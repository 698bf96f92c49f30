import { runInThisContext } from "node:vm";
import { start, started } from "#main/main.ts";
import type { Start } from "#main/start.ts";

/** The whole application in a process of its own, which also answers what a test asks of its inside. */
process.on("message", async ({ id, code, values = [] }: { id: number; code: string; values?: unknown[] }) => {
	try {
		await started;
		const work = runInThisContext(`(${code})`) as (start: Start, ...values: unknown[]) => unknown;
		process.send?.({ id, value: await work(start, ...values) });
	} catch (error) {
		process.send?.({ id, error });
	}
});
