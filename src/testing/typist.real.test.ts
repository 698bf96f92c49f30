/*
 * Lets one typist, sitting at a shared app, work through a range of seeds with a test for each. A
 * test passes when work answers null; otherwise the difference and its steps appear in the failed
 * expectation.
 */
import { beforeAll, expect, test } from "vitest";
import { sharedApp } from "./testApp.ts";
import { planWork } from "./typist/planWork.ts";
import { Typist } from "./typist/typist.ts";

// More of them, each difference with its fewest steps: TYPIST="1 500" npx vitest run --project real typist
const isSearch = process.env.TYPIST !== undefined;
/**
 * "1 500" gives the seeds 1 to 500, "7" only 7, and without the variable it is 1 to 8.
 */
const [first = 1, last = first] = (process.env.TYPIST ?? "1 8").split(" ").map(Number);
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index);

let typist: Typist;
beforeAll(async () => {
	typist = await Typist.sitDown(await sharedApp());
});

test.each(seeds)(
	"what is typed is shown, stored and shown again, %i",
	async (seed) => {
		const steps = planWork(seed);
		const difference = await typist.work(steps);
		const least = difference && isSearch ? await typist.shrink(steps, difference) : steps;
		expect(difference && { ...difference, steps: JSON.stringify(least) }).toBeNull();
	},
	isSearch ? 300_000 : undefined,
);
