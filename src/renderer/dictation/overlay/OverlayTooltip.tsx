import "./overlay.css";
import { type PointerEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { PanelStartPosition } from "#types/settings.ts";
import { roomBeside, TIP_ROOM_PX } from "./roomBeside.ts";
import { OVERLAY_REMEASURE } from "./useOverlayWindow.ts";

/** While the window grows, the browser may take a resting pointer for gone for a frame or two. */
const LEAVE_MS = 100;

interface OverlayTooltipProps {
	text: string;
	/** The side of the screen that the overlay hugs: the tip goes the other way, or above. */
	anchor: PanelStartPosition;
	isDisabled?: boolean;
	children: ReactNode;
}
export function OverlayTooltip({ text, anchor, isDisabled = false, children }: OverlayTooltipProps) {
	const [isOver, setIsOver] = useState(false);
	const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
	const isShown = isOver && !isDisabled;
	useEffect(() => () => clearTimeout(timer.current), []);
	useLayoutEffect(() => {
		window.dispatchEvent(new Event(OVERLAY_REMEASURE));
	}, [isShown]);

	const enter = ({ currentTarget }: PointerEvent<HTMLElement>) => {
		clearTimeout(timer.current);
		const controls = currentTarget.closest<HTMLElement>(".pill");
		setIsOver(!controls || roomBeside(controls) >= TIP_ROOM_PX);
	};
	const leave = () => {
		clearTimeout(timer.current);
		timer.current = setTimeout(() => setIsOver(false), LEAVE_MS);
	};
	return (
		<span className="tipped" onPointerEnter={enter} onPointerLeave={leave}>
			{children}
			{isShown && (
				<span className="tip" role="tooltip" data-anchor={anchor} data-overlay-float="">
					{text}
				</span>
			)}
		</span>
	);
}
