/*
 * Runs the toast store without React, on a clock moved by hand, so that times can be checked to
 * the millisecond. `show` makes a new store with one toast in it, and the tests then call the
 * store's functions as the provider would.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createToastStore, EXIT_MS, type ToastOptions } from "./toastStore.ts";

// `Date.now` is replaced too, which matters because the rest after a pause is reckoned from it.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The spread state is a snapshot whose `entries` no longer change, so `count` asks the store anew.
 */
const show = (options: ToastOptions) => {
	const recordError = vi.fn<(title: string, description: string) => void>();
	const store = createToastStore(recordError);
	const id = store.getState().toast(options);
	return { ...store.getState(), id, recordError, count: () => store.getState().entries.length };
};

test.each([
	["an ordinary one", {}, 3500],
	["an error", { variant: "destructive" as const }, 6000],
	["one with its own time", { duration: 1000 }, 1000],
])("%s leaves by itself and counts until it is gone", (_case, options, duration) => {
	const onGone = vi.fn<() => void>();
	const { count } = show({ ...options, onGone });
	// One millisecond before the end: an ordinary toast starts to leave at 3500 and is gone at
	// 3700.
	vi.advanceTimersByTime(duration + EXIT_MS - 1);
	expect([count(), onGone.mock.calls.length]).toEqual([1, 0]);
	vi.advanceTimersByTime(1);
	expect([count(), onGone.mock.calls.length]).toEqual([0, 1]);
});

test("a toast without a time stays, also after the pointer was on it", () => {
	const { id, pause, resume, dismiss, count } = show({ duration: 0 });
	pause(id);
	// Resuming must not start a timer here, or the shortest rest of 500 ms would remove a toast
	// meant to stay.
	resume(id);
	vi.advanceTimersByTime(100_000);
	expect(count()).toBe(1);
	dismiss();
	vi.advanceTimersByTime(EXIT_MS);
	expect(count()).toBe(0);
});

test("the same words stand there once, for their whole time; those with a button may mean something else", () => {
	const { toast, count } = show({ title: "Choose a note" });
	vi.advanceTimersByTime(3000);
	toast({ title: "Choose a note" });
	expect(count()).toBe(1);
	// At 6000 ms the first would be long gone; the second, shown at 3000, stays until 6500 before
	// it leaves.
	vi.advanceTimersByTime(3000);
	expect(count()).toBe(1);
	toast({ title: "Choose a note", action: "Undo" });
	toast({ title: "Choose a note", action: "Undo" });
	toast({ title: "Choose another note" });
	// One without a button, two with the same button, and one with other words.
	expect(count()).toBe(4);
});

test("it waits under the pointer, and leaves soon after a second visit", () => {
	const { id, pause, resume, count } = show({});
	// True only if the toast goes exactly `ms` plus the exit time from now, neither earlier nor
	// later.
	const rest = (ms: number) => {
		vi.advanceTimersByTime(ms + EXIT_MS - 1);
		const isThere = count() === 1;
		vi.advanceTimersByTime(1);
		return isThere && count() === 0;
	};
	vi.advanceTimersByTime(1000);
	pause(id);
	vi.advanceTimersByTime(10_000);
	resume(id);
	vi.advanceTimersByTime(1000);
	pause(id);
	resume(id);
	// The first pause at 1000 left 2500 ms. The second comes at 12,000, past the 3500 counted from
	// the start, so the minimum of 500 applies.
	expect(rest(500)).toBe(true);
});

test("an error can be read later, with or without a title", () => {
	expect(show({ variant: "destructive", title: "A", description: "b" }).recordError).toHaveBeenCalledWith(
		"A",
		"b",
	);
	expect(show({ variant: "destructive" }).recordError).toHaveBeenCalledWith("Error", "");
	expect(show({ title: "A" }).recordError).not.toHaveBeenCalled();
});

test("what toasts tell of is taken back once, the newest first", () => {
	const undone: string[] = [];
	const { toast, undo, count } = show({ title: "Saved" });
	const onGone = () => undone.push("for good");
	const [first] = ["one", "two", "three"].map((title) =>
		toast({ title, onUndo: () => undone.push(title), onGone }),
	);
	// The second call for `first` finds it already leaving. Then "three" and "two" follow, and
	// "Saved" has nothing to undo.
	expect([undo(first), undo(first), undo(), undo(), undo()]).toEqual([true, false, true, true, false]);
	vi.advanceTimersByTime(10_000);
	expect(count()).toBe(0);
	// No "for good" among them: undoing drops `onGone` before the toast is removed.
	expect(undone).toEqual(["one", "three", "two"]);
});
