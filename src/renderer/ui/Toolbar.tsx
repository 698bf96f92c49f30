import { Toolbar as Base } from "@base-ui/react/toolbar";
import type { ComponentProps, KeyboardEvent, ReactNode } from "react";
import { BareIconButton, Button, type ButtonProps, type IconButtonProps } from "./Button.tsx";
import { classes } from "./classes.ts";
import { Tooltip } from "./Tooltip.tsx";

interface ToolbarProps {
	label: string;
	children: ReactNode;
	className?: string;
}
/** A row of tools: one stop for the Tab key, the arrows, Home and End walk through it. */
export function Toolbar({ label, children, className }: ToolbarProps) {
	return (
		<Base.Root
			aria-label={label}
			className={classes("flex items-center gap-0.5", className)}
			onKeyDown={walkToEdge}
		>
			{children}
		</Base.Root>
	);
}

function walkToEdge(event: KeyboardEvent<HTMLElement>): void {
	if (event.key !== "Home" && event.key !== "End") return;
	const tools = Array.from(event.currentTarget.querySelectorAll<HTMLElement>("button:not([data-disabled])"));
	event.preventDefault();
	tools.at(event.key === "Home" ? 0 : -1)?.focus();
}

/** `keys` is its shortcut, shown in the tip. */
export function ToolButton({ keys, ...button }: IconButtonProps & { keys?: string }) {
	const tip = keys ? `${button.label} (${keys})` : button.label;
	return (
		<Tooltip content={tip}>
			<Base.Button
				disabled={button.disabled}
				focusableWhenDisabled={false}
				render={<BareIconButton {...button} disabled={undefined} aria-disabled={button.disabled} />}
			/>
		</Tooltip>
	);
}

/** A tool with a look of its own. */
export const BareTool = (button: ComponentProps<"button">) => <Base.Button {...button} />;

/** A tool with a word on it. As the trigger of a menu or a popover it stays one of the row. */
export const TextTool = (button: ButtonProps) => (
	<Base.Button {...button} render={<Button look="quiet" size="sm" />} />
);

export function ToolLine() {
	return <Base.Separator className="mx-1.5 h-4 w-px bg-border-strong" />;
}
