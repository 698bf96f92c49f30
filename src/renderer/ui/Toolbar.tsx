import { Toolbar as Base } from "@base-ui/react/toolbar";
import type { ReactNode } from "react";
import { BareIconButton, type IconButtonProps } from "./Button.tsx";
import { classes } from "./classes.ts";
import { Tooltip } from "./Tooltip.tsx";

interface ToolbarProps {
	label: string;
	children: ReactNode;
	className?: string;
}
/** A row of tools: one stop for the Tab key, the arrows walk through it. */
export function Toolbar({ label, children, className }: ToolbarProps) {
	return (
		<Base.Root aria-label={label} className={classes("flex items-center gap-0.5", className)}>
			{children}
		</Base.Root>
	);
}

/** `keys` is its shortcut, shown in the tip. */
export function ToolButton({ keys, ...button }: IconButtonProps & { keys?: string }) {
	const tip = keys ? `${button.label} (${keys})` : button.label;
	return (
		<Tooltip content={tip}>
			<Base.Button disabled={button.disabled} render={<BareIconButton {...button} disabled={undefined} />} />
		</Tooltip>
	);
}

export function ToolLine() {
	return <Base.Separator className="mx-1.5 h-4 w-px bg-border-strong" />;
}
