/*
 * Plays typing, pauses and answers against the search store in a chosen order. Fake timers stand
 * for the pause, and `find` files a settling function under its query in `answers`, so that a
 * request stays open until `answer` settles it. The steps build on each other: what one query has
 * found is what a later failure must leave in place.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ListedNote } from "#types/store.ts";
import { createSearch } from "./createSearch.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const answers = new Map<string, (ids: number[] | null) => void>();
const find = vi.fn<(query: string) => Promise<ListedNote[]>>(
	(query) =>
		new Promise((resolve, reject) =>
			answers.set(query, (ids) =>
				ids ? resolve(ids.map((id) => ({ id }) as ListedNote)) : reject(new Error("busy")),
			),
		),
);
/**
 * Null makes the request fail. Advancing by 0 ms lets the promise callbacks run, so the store has
 * taken the answer in before the next check.
 */
const answer = async (query: string, ids: number[] | null) => {
	answers.get(query)?.(ids);
	await vi.advanceTimersByTimeAsync(0);
};

test("only the last of quick queries is sent; late and failed answers change nothing", async () => {
	const store = createSearch({ find, pauseMs: 200 });
	const { search } = store.getState();
	const found = () => store.getState().found?.map(({ id }) => id);
	search("pla");
	// One millisecond short of the pause: "pla" is still waiting when "plan" clears its timer, so
	// it is never sent.
	vi.advanceTimersByTime(199);
	search("plan");
	vi.advanceTimersByTime(200);
	expect(find.mock.calls).toEqual([["plan"]]);
	search("plans");
	vi.advanceTimersByTime(200);
	// "plans" is the query by now, so this late answer is dropped and `found` stays null, which
	// `?.` turns into undefined.
	await answer("plan", [1]);
	expect(found()).toBeUndefined();
	await answer("plans", [2]);
	search("plane");
	vi.advanceTimersByTime(200);
	await answer("plane", null);
	expect(found()).toEqual([2]);
	expect(store.getState()).toMatchObject({ isSearching: false, isBehind: true });
	// Sends "plane" again without a pause; its new settling function replaces the used one in
	// `answers`.
	store.getState().hurry();
	await answer("plane", [3]);
	expect(store.getState()).toMatchObject({ found: [{ id: 3 }], isBehind: false });
	search(" ");
	expect(store.getState()).toMatchObject({ found: null, isSearching: false });
});
