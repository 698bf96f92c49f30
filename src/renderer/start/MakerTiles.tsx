import "./splash.css";
import type { CSSProperties } from "react";
import { classes } from "#renderer/ui/classes.ts";

/** Printed like toy blocks: the same in both themes. */
const TILES = {
	O: "#f0b79d",
	R: "#f2d488",
	V: "#b7d6a3",
	A: "#9dd0d5",
	S: "#b8b5ea",
	I: "#e2a8cc",
};

interface MakerTilesProps {
	/** Side of a tile. */
	size?: number;
	/** Milliseconds from one tile to the next; 0 shows all at once. */
	stagger?: number;
	className?: string;
}
export function MakerTiles({ size = 34, stagger = 0, className }: MakerTilesProps) {
	const side = Math.max(16, size);
	const letter = Math.max(8, Math.round(side * 0.375));
	return (
		<div className={classes("tiles", className)} role="img" aria-label={Object.keys(TILES).join("")}>
			{Object.entries(TILES).map(([character, background], index) => (
				<span
					key={character}
					className={stagger > 0 ? "is-staggered" : undefined}
					style={
						{
							width: side,
							height: side,
							fontSize: letter,
							background,
							"--delay": `${index * stagger}ms`,
						} as CSSProperties
					}
				>
					{character}
				</span>
			))}
		</div>
	);
}
