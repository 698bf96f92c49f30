/*
 * Draws small rounded-off controls: one that is a button as a whole, and one that only holds a
 * button for taking it away. Neither keeps state, so being pressed or being gone is up to the
 * caller.
 */
import "./chip.css";
import "./close.css";
import { type LucideIcon, X } from "lucide-react";
import type { ComponentPropsWithRef } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { Dot } from "./Marks.tsx";

interface ChipProps extends ComponentPropsWithRef<"button"> {
	icon?: LucideIcon;
	/**
	 * Left undefined, React leaves `aria-pressed` out and the chip is an ordinary button; `false`
	 * makes it a toggle that is off.
	 */
	isPressed?: boolean;
	/** Takes its value from a setting: dashed. */
	isInherited?: boolean;
	/** Says on or off with a dot and keeps its colour. */
	hasDot?: boolean;
}
export function Chip(props: ChipProps) {
	const { icon, isPressed, isInherited, hasDot, className, children, ...rest } = props;
	return (
		<button
			type="button"
			aria-pressed={isPressed}
			{...rest}
			className={classes("chip", isInherited && "chip-inherit", hasDot && "chip-dot", className)}
		>
			{hasDot && <Dot tone={isPressed ? "success" : "plain"} />}
			{icon && <Icon of={icon} size="sm" />}
			{children}
		</button>
	);
}

interface RemovableChipProps {
	icon?: LucideIcon;
	children: string;
	removeLabel: string;
	onRemove: () => void;
}
/** Something attached, with its own way off. */
export function RemovableChip({ icon, children, removeLabel, onRemove }: RemovableChipProps) {
	// The outside is a span, since HTML allows no button inside another.
	return (
		<span className="chip cursor-default">
			{icon && <Icon of={icon} size="sm" />}
			<span className="truncate">{children}</span>
			<button type="button" className="chip-x" aria-label={removeLabel} onClick={onRemove}>
				<Icon of={X} size="sm" />
			</button>
		</span>
	);
}
