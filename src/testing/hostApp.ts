import { runInThisContext } from "node:vm";
import { start, started } from "#main/main.ts";

/** Runs before anything else in a page: a fresh profile begins behind the first run, unless a test is about that. */
const WELCOMED = `if (location.origin === "https://app.invalid" && localStorage.length === 0)
	localStorage.onboardingCompleted = "true";\n`;
if (!process.env.CORVALEN_TEST_FIRST_RUN) {
	start.shell.app.on("page-created", (page) => {
		const { parts } = page as unknown as { parts: { bridgeScript: string } };
		parts.bridgeScript = WELCOMED + parts.bridgeScript;
	});
}

interface Question {
	id: number;
	code: string;
	values: unknown[];
}

/** The whole application in a process of its own, which also answers what a test asks of its inside. */
async function answer({ id, code, values }: Question): Promise<void> {
	try {
		await started;
		const work = runInThisContext(`(${code})`) as (from: typeof start, ...values: unknown[]) => unknown;
		process.send?.({ id, value: await work(start, ...values) });
	} catch (error) {
		process.send?.({ id, error });
	}
}
process.on("message", (question: Question) => void answer(question));
