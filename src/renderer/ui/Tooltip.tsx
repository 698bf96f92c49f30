import "./tooltip.css";
import { Tooltip as Base } from "@base-ui/react/tooltip";
import type { ReactNode } from "react";

interface TooltipProps {
	children: ReactNode;
	content: ReactNode;
	/** The same by keyboard: "Ctrl+N". */
	shortcut?: string;
	side?: "top" | "bottom" | "right";
}
/** Says what a control does, once the pointer rests on it or the keyboard has reached it. */
export function Tooltip({ children, content, shortcut, side = "top" }: TooltipProps) {
	return (
		<Base.Root disableHoverablePopup>
			{/* Around the control, since one that is off feels no pointer */}
			<Base.Trigger render={<span className="inline-flex min-w-0" />}>{children}</Base.Trigger>
			<Base.Portal>
				<Base.Positioner side={side} sideOffset={8} collisionPadding={4} className="z-(--z-tooltip)">
					<Base.Popup role="tooltip" className="tooltip">
						{content}
						{shortcut && <span className="opacity-70">{shortcut}</span>}
						<Base.Arrow className="arrow" />
					</Base.Popup>
				</Base.Positioner>
			</Base.Portal>
		</Base.Root>
	);
}

/** Around a window's screen: the first tip waits, its neighbours come at once. */
export function Tooltips({ children }: { children: ReactNode }) {
	return <Base.Provider delay={400}>{children}</Base.Provider>;
}
