/*
 * Shows a labelled number that runs up from zero, with a bar that grows in step with it. The hook
 * gives the number for the current frame, and the bar is its share of the final value. A value of
 * 0, or a wish for reduced motion, skips the animation.
 */
import { useEffect, useState } from "react";

const COUNT_MS = 800;

/** A figure that counts up to its value when it appears. */
export function Gauge({ label, value, delayMs }: { label: string; value: number; delayMs: number }) {
	const shown = useCountUp(value, delayMs);
	return (
		<div className="panel grid gap-0.5 px-4 py-3">
			<b className="num text-2xl">{shown}</b>
			<span className="text-sm text-muted">{label}</span>
			<span
				className="mt-1 h-0.5 w-full origin-left rounded-full bg-primary transition-transform"
				style={{ transform: `scaleX(${value > 0 ? shown / value : 0})` }}
			/>
		</div>
	);
}

function useCountUp(value: number, delayMs: number): number {
	const [shown, setShown] = useState(0);
	const [isCalm] = useState(() => matchMedia("(prefers-reduced-motion: reduce)").matches);
	const isStill = isCalm || value === 0;
	useEffect(() => {
		if (isStill) return;
		const startsAt = performance.now() + delayMs;
		const count = (now: number) => {
			// During the delay the fraction is negative and is held at 0; after 800 ms it stays at
			// 1, which ends the loop.
			const done = Math.min(1, Math.max(0, (now - startsAt) / COUNT_MS));
			// Fast at first, then slower: for a value of 40, half the time gives 1 - 0.125 =
			// 0.875, so 35 is shown.
			setShown(Math.round(value * (1 - (1 - done) ** 3)));
			if (done < 1) frame = requestAnimationFrame(count);
		};
		let frame = requestAnimationFrame(count);
		return () => cancelAnimationFrame(frame);
	}, [value, delayMs, isStill]);
	return isStill ? value : shown;
}
