import "./integrations.css";
import type { ReactNode } from "react";
import { classes } from "#renderer/ui/classes.ts";

/** The services' own marks aren't ours to ship. */
const LETTERS: Record<string, string> = { Claude: "Cl", ChatGPT: "Ch", Cursor: "Cu" };

interface ServiceTileProps {
	name: string;
	size?: "sm" | "md";
	/** Where no name stands beside it. */
	isAlone?: boolean;
	isDimmed?: boolean;
	/** In place of the first letters. */
	children?: ReactNode;
}
export function ServiceTile({ name, size = "md", isAlone, isDimmed, children }: ServiceTileProps) {
	return (
		<span
			className={classes("service", size === "sm" && "service-sm", isDimmed && "opacity-55")}
			{...(isAlone ? { role: "img", "aria-label": name, title: name } : { "aria-hidden": true })}
		>
			{children ?? LETTERS[name] ?? name.charAt(0)}
		</span>
	);
}
