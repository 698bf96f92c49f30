import { BareIconButton, type IconButtonProps } from "./Button.tsx";
import { Tooltip } from "./Tooltip.tsx";

/** A button that is only a drawing, with its name as a tip. Small windows do without the tip: `BareIconButton`. */
export function IconButton({ tipSide, ...button }: IconButtonProps & { tipSide?: "top" | "right" }) {
	return (
		<Tooltip content={button.label} side={tipSide}>
			<BareIconButton {...button} />
		</Tooltip>
	);
}
