import "./tooltip.css";
import { Tooltip as Base } from "@base-ui/react/tooltip";
import type { ReactNode } from "react";
import { TIP_DELAY_MS, useTitleTip } from "./useTitleTip.ts";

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
		<Base.Root disableHoverablePopup onOpenChange={leaveEscape}>
			{/* Around the control, since one that is off feels no pointer */}
			<Base.Trigger render={<span className="inline-flex min-w-0" />}>{children}</Base.Trigger>
			<Tip side={side}>
				{content}
				{shortcut && <span className="opacity-70">{shortcut}</span>}
			</Tip>
		</Base.Root>
	);
}

/** Escape is meant for what the control stands in: nobody opens a tip on purpose. */
const leaveEscape: Base.Root.Props["onOpenChange"] = (_isOpen, { reason, allowPropagation }) => {
	if (reason === "escape-key") allowPropagation();
};

const Tip = ({ children, ...place }: Pick<Base.Positioner.Props, "side" | "anchor" | "children">) => (
	<Base.Portal>
		<Base.Positioner {...place} sideOffset={8} collisionPadding={4} className="z-(--z-tooltip)">
			<Base.Popup role="tooltip" className="tooltip">
				{children}
				<Base.Arrow className="arrow" />
			</Base.Popup>
		</Base.Positioner>
	</Base.Portal>
);

/** Around a window's screen: the first tip waits, its neighbours come at once. A plain `title` looks the same. */
export function Tooltips({ children }: { children: ReactNode }) {
	const { anchor, text } = useTitleTip();
	return (
		<Base.Provider delay={TIP_DELAY_MS}>
			{children}
			<Base.Root open={text !== ""} disableHoverablePopup>
				<Tip side="top" anchor={anchor}>
					{text}
				</Tip>
			</Base.Root>
		</Base.Provider>
	);
}
