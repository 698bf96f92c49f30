import "./icon.css";
import type { LucideIcon } from "lucide-react";
import { classes } from "./classes.ts";

export interface IconProps {
	of: LucideIcon;
	size?: "sm" | "md" | "lg";
	isSolid?: boolean;
	className?: string;
}

/** A drawing beside a word. Where it stands alone, the button around it carries the name. */
export function Icon({ of: Drawing, size = "md", isSolid, className }: IconProps) {
	return (
		<Drawing
			aria-hidden="true"
			className={classes("icon", size !== "md" && `icon-${size}`, isSolid && "icon-solid", className)}
		/>
	);
}

/** The raven's head. `label` where it stands for the product's name, none where the name stands beside it. */
export function Mark({ size = 16, label, className }: { size?: number; label?: string; className?: string }) {
	return (
		<svg
			className={classes("mark", className)}
			width={size}
			height={size}
			viewBox="0 0 32 32"
			{...(label ? { role: "img", "aria-label": label } : { "aria-hidden": true })}
		>
			<path
				fill="currentColor"
				fillRule="evenodd"
				d="M13.5 5a11 11 0 0 1 8.9 4.6c3.6-.7 6.6.3 9 3L22 15.2l6.6 4.5-4.8-.1A11 11 0 0 1 13.5 27H4.2a1.7 1.7 0 0 1-1.7-1.7V16a11 11 0 0 1 11-11ZM16.7 14.2a2.5 2.5 0 1 1-5 0 2.5 2.5 0 0 1 5 0Z"
			/>
		</svg>
	);
}
