import "./tooltip.css";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";

const GAP = 8;
const EDGE = 4;

/** Keeps a tip of this length inside the window, measured along one axis from its middle. One too long begins at the edge. */
const holdInside = (middle: number, length: number, windowLength: number): number =>
	Math.max(Math.min(middle, windowLength - length / 2 - EDGE), length / 2 + EDGE);

interface TooltipProps {
	children: ReactNode;
	content: ReactNode;
	side?: "top" | "right";
}
export function Tooltip({ children, content, side = "top" }: TooltipProps) {
	const box = useRef<HTMLSpanElement>(null);
	const tip = useRef<HTMLSpanElement>(null);
	const [anchor, setAnchor] = useState<{ x: number; y: number } | null>(null);

	const show = () => {
		const place = box.current?.getBoundingClientRect();
		if (!place) return;
		setAnchor(
			side === "right"
				? { x: place.right, y: place.top + place.height / 2 }
				: { x: place.left + place.width / 2, y: place.top },
		);
	};
	const hide = () => setAnchor(null);

	// Its size is known only once it is drawn; this runs before the window paints.
	useLayoutEffect(() => {
		if (!anchor || !tip.current) return;
		const { width, height } = tip.current.getBoundingClientRect();
		const held =
			side === "right"
				? { x: anchor.x, y: holdInside(anchor.y, height, window.innerHeight) }
				: { x: holdInside(anchor.x, width, window.innerWidth), y: anchor.y };
		if (held.x !== anchor.x || held.y !== anchor.y) setAnchor(held);
	}, [anchor, side]);

	return (
		<span
			ref={box}
			className="inline-flex min-w-0"
			onPointerEnter={show}
			onPointerLeave={hide}
			// A menu that closes hands the focus back to its button: no tip then, only for people who use the keyboard.
			onFocus={(event) => event.target.matches(":focus-visible") && show()}
			onBlur={hide}
		>
			{children}
			{anchor &&
				createPortal(
					<span
						ref={tip}
						role="tooltip"
						className="tooltip pointer-events-none fixed z-(--z-tooltip)"
						data-side={side}
						style={
							side === "right"
								? { left: anchor.x + GAP, top: anchor.y, translate: "0 -50%" }
								: { left: anchor.x, top: anchor.y - GAP, translate: "-50% -100%" }
						}
					>
						{content}
					</span>,
					document.body,
				)}
		</span>
	);
}
