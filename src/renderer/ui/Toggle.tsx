import "./toggle.css";
import type { ComponentPropsWithRef } from "react";
import { classes } from "./classes.ts";
import { useRowLabel } from "./rowLabel.ts";

export interface ToggleProps extends Omit<ComponentPropsWithRef<"button">, "onChange" | "role"> {
	checked: boolean;
	onChange: (checked: boolean) => void;
	/** Waits for an answer: presses do nothing, and it keeps the focus, which `disabled` would take away. */
	isBusy?: boolean;
}
/** Acts at once. It shows what it is given: the caller hands the new state back. */
export function Toggle({ checked, onChange, isBusy, className, ...rest }: ToggleProps) {
	const row = useRowLabel();
	return (
		<button
			type="button"
			{...row}
			{...rest}
			role="switch"
			aria-checked={checked}
			aria-disabled={isBusy || undefined}
			className={classes("switch", className)}
			onClick={() => !isBusy && onChange(!checked)}
		/>
	);
}
