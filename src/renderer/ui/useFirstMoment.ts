import { type MouseEvent, useEffect, useRef } from "react";

/** A double click is over by then, and so is a press that was on its way. */
const MOMENT_MS = 500;

/**
 * For whatever holds the answers of a question that has just appeared: a press was meant for what stood there before.
 * `withKeys`: the question has taken the keyboard from something else. `of`: what the answers belong to, where they change.
 */
export function useFirstMoment({ withKeys = false, of = "" } = {}) {
	const shownAt = useRef(Number.POSITIVE_INFINITY);
	// biome-ignore lint/correctness/useExhaustiveDependencies: another meaning is shown from now on
	useEffect(() => {
		shownAt.current = performance.now();
	}, [of]);
	const refuse = (press: MouseEvent) => {
		const isByKey = press.detail === 0;
		if (press.timeStamp - shownAt.current >= MOMENT_MS || (isByKey && !withKeys)) return;
		press.preventDefault(); // it would move the focus to the answer
		press.stopPropagation();
	};
	return { onMouseDownCapture: refuse, onClickCapture: refuse };
}
