import "./menu.css";
import * as RadixPopover from "@radix-ui/react-popover";
import { type ReactElement, type ReactNode, useState } from "react";
import { classes } from "./classes.ts";

export interface PopoverProps {
	/** The button that opens it; it gets the expanded state. */
	trigger: ReactElement;
	label: string;
	side?: "top" | "bottom" | "left" | "right";
	align?: "start" | "center" | "end";
	/** Distance from the trigger, and from the edges of the window. */
	gap?: number;
	edge?: number;
	className?: string;
	/** For callers that open and close it themselves. */
	isOpen?: boolean;
	onOpenChange?: (isOpen: boolean) => void;
	children: ReactNode | ((close: () => void) => ReactNode);
}
/** A floating panel beside its button. A press outside or Escape closes it. */
export function Popover(
	props: PopoverProps & { role?: "dialog" | "menu"; onKeyDown?: React.KeyboardEventHandler },
) {
	const [isOpenHere, setIsOpenHere] = useState(false);
	const isOpen = props.isOpen ?? isOpenHere;
	const setIsOpen = (next: boolean) => {
		setIsOpenHere(next);
		props.onOpenChange?.(next);
	};
	const { children } = props;
	return (
		<RadixPopover.Root open={isOpen} onOpenChange={setIsOpen}>
			<RadixPopover.Trigger asChild aria-haspopup={props.role ?? "dialog"}>
				{props.trigger}
			</RadixPopover.Trigger>
			<RadixPopover.Portal>
				<RadixPopover.Content
					role={props.role}
					aria-label={props.label}
					side={props.side ?? "bottom"}
					align={props.align ?? "start"}
					sideOffset={props.gap ?? 4}
					collisionPadding={props.edge ?? 8}
					className={classes("menu scroll layer menu-scroll", props.className)}
					onKeyDown={props.onKeyDown}
				>
					{typeof children === "function" ? children(() => setIsOpen(false)) : children}
				</RadixPopover.Content>
			</RadixPopover.Portal>
		</RadixPopover.Root>
	);
}
