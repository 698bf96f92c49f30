import { useEffect, useRef } from "react";

/** A double click is over by then, and so is a press that was on its way. */
const MOMENT_MS = 500;

/** Whether a press was too early to be meant for what has just appeared: it was for whatever stood there before. */
export function useFirstMoment(): (press: { timeStamp: number }) => boolean {
	const shownAt = useRef(Number.POSITIVE_INFINITY);
	useEffect(() => {
		shownAt.current = performance.now();
	}, []);
	return ({ timeStamp }) => timeStamp - shownAt.current < MOMENT_MS;
}
