export interface Place {
	side?: "top" | "bottom" | "left" | "right";
	align?: "start" | "center" | "end";
	/** Distance from the control, and from the edges of the window. */
	gap?: number;
	edge?: number;
}
/** Where something that floats stands: beside its control, within the window. */
export const placeBeside = ({ side, align = "start", gap = 4, edge = 8 }: Place = {}) => ({
	side,
	align,
	sideOffset: gap,
	collisionPadding: edge,
	className: "z-(--z-menu)",
});
