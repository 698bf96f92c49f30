/*
 * Draws a checkbox as a button with the checkbox role, and keeps no state. A click hands
 * `onChange` the opposite of `checked`; the button shows it once the caller passes the new value
 * back.
 */
import "./checkbox.css";
import { Check } from "lucide-react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import type { ToggleProps } from "./Toggle.tsx";

interface CheckboxProps extends Omit<ToggleProps, "isBusy"> {
	isRound?: boolean;
}
/** Selects, where a switch would act at once. */
export function Checkbox({ checked, onChange, isRound, className, ...rest }: CheckboxProps) {
	return (
		<button
			type="button"
			{...rest}
			role="checkbox"
			aria-checked={checked}
			className={classes("check", isRound && "check-round", className)}
			onClick={() => onChange(!checked)}
		>
			<Icon of={Check} />
		</button>
	);
}
