import { runInThisContext } from "node:vm";
import { start, started } from "#main/main.ts";
import type { Start } from "#main/start.ts";

interface Question {
	id: number;
	code: string;
	values: unknown[];
}

/** The whole application in a process of its own, which also answers what a test asks of its inside. */
async function answer({ id, code, values }: Question): Promise<void> {
	try {
		await started;
		const work = runInThisContext(`(${code})`) as (start: Start, ...values: unknown[]) => unknown;
		process.send?.({ id, value: await work(start, ...values) });
	} catch (error) {
		process.send?.({ id, error });
	}
}
process.on("message", (question: Question) => void answer(question));
