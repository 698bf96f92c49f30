import { expect, test } from "vitest";
import { noSelection, type Selection, toggleSelected } from "./selectRange.ts";

const order = [9, 7, 5, 3];
const press = (before: Selection, id: number, isRange = false) => toggleSelected(before, id, order, isRange);

test("a range is as its anchor is", () => {
	const some = press(press(noSelection, 7), 3, true);
	expect([...some.ids]).toEqual([7, 5, 3]);
	const fewer = press(press(some, 5), 3, true);
	expect([...fewer.ids]).toEqual([7]);
	expect([...press(fewer, 9, true).ids]).toEqual([]);
});

test("without an anchor in the list a range is one press", () => {
	expect([...press(noSelection, 5, true).ids]).toEqual([5]);
	expect([...press({ ids: new Set([1]), anchor: 1 }, 5, true).ids]).toEqual([1, 5]);
});
