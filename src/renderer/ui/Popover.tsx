import "./menu.css";
import { Popover as Base } from "@base-ui/react/popover";
import { type ReactElement, type ReactNode, type RefObject, useRef, useState } from "react";
import { classes } from "./classes.ts";
import { type Place, placeBeside } from "./place.ts";
import { useTextBehind } from "./writtenText.ts";

export interface PopoverProps extends Place {
	/** The button that opens it; it gets the expanded state. */
	trigger: ReactElement;
	label: string;
	className?: string;
	/** For callers that open and close it themselves. */
	isOpen?: boolean;
	onOpenChange?: (isOpen: boolean) => void;
	/** Finds what has the focus at first; else it is the panel itself. */
	findFirstFocus?: () => HTMLElement | null | undefined;
	/** What has the focus once it is closed; else the text that had it before, or the trigger. */
	findLastFocus?: () => HTMLElement;
	/** For a panel that belongs to something that floats itself. */
	container?: RefObject<HTMLElement | null>;
	children: ReactNode | ((close: () => void) => ReactNode);
}
/** A floating panel beside its button. A press outside or Escape closes it. */
export function Popover(props: PopoverProps) {
	const { trigger, container, children, label, className, findFirstFocus, findLastFocus } = props;
	const [isOpen, setIsOpen] = useIsOpen(props);
	return (
		<Base.Root open={isOpen} onOpenChange={setIsOpen}>
			<Base.Trigger render={trigger} />
			<Base.Portal container={container}>
				<Base.Positioner {...placeBeside(props)} positionMethod={container && "fixed"}>
					<Panel {...{ label, className, findFirstFocus, findLastFocus, isOpen }}>
						{typeof children === "function" ? children(() => setIsOpen(false)) : children}
					</Panel>
				</Base.Positioner>
			</Base.Portal>
		</Base.Root>
	);
}

interface PanelProps extends Pick<PopoverProps, "label" | "className" | "findFirstFocus" | "findLastFocus"> {
	isOpen: boolean;
	children: ReactNode;
}
function Panel({ label, className, findFirstFocus, findLastFocus, isOpen, children }: PanelProps) {
	const panel = useRef<HTMLDivElement>(null);
	return (
		<Base.Popup
			ref={panel}
			initialFocus={() => findFirstFocus?.() ?? panel.current} // its first button may be one that clears everything
			finalFocus={useTextBehind(isOpen) ?? findLastFocus}
			aria-label={label}
			className={classes("menu scroll layer menu-scroll", className)}
		>
			{children}
		</Base.Popup>
	);
}

/** Unless the caller opens and closes it. */
export function useIsOpen({ isOpen, onOpenChange }: Pick<PopoverProps, "isOpen" | "onOpenChange">) {
	const [isOpenHere, setIsOpenHere] = useState(false);
	const setIsOpen = (next: boolean) => {
		setIsOpenHere(next);
		onOpenChange?.(next);
	};
	return [isOpen ?? isOpenHere, setIsOpen] as const;
}
