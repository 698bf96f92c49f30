/*
 * Draws form controls: a wrapper that ties a control to its label and note, a framed text input,
 * and a search field built on that input. The wrapper makes the ids and hands them to its
 * `children` function, which must put them on the control. None of them keeps the text; values
 * come from the caller and changes go back to it.
 */
import "./close.css";
import "./field.css";
import { CircleAlert, Search, X } from "lucide-react";
import { type ComponentPropsWithRef, type ReactNode, useId } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { useRowLabel } from "./rowLabel.ts";

interface FieldProps {
	label: ReactNode;
	hint?: ReactNode;
	error?: ReactNode;
	className?: string;
	/** Gets the ids that tie the control to its label and to the line below it. */
	children: (control: { id: string; "aria-describedby"?: string; "aria-invalid"?: true }) => ReactNode;
}
export function Field({ label, hint, error, className, children }: FieldProps) {
	const id = useId();
	// Error and hint share one id, and with both given only the error is drawn. With neither, the
	// id is undefined, so `aria-describedby` never points at nothing.
	const note = error || hint ? `${id}-note` : undefined;
	return (
		<div className={classes("field", className)}>
			<label htmlFor={id}>{label}</label>
			{children({ id, "aria-describedby": note, "aria-invalid": error ? true : undefined })}
			{error ? (
				<span className="field-error" id={note} role="alert">
					<Icon of={CircleAlert} size="sm" />
					{error}
				</span>
			) : (
				hint && (
					<span className="hint" id={note}>
						{hint}
					</span>
				)
			)}
		</div>
	);
}

/**
 * The native `size` is a number of characters and would clash with the named sizes here.
 */
export interface InputProps extends Omit<ComponentPropsWithRef<"input">, "size"> {
	size?: "sm" | "md" | "lg";
	/** Stand inside the frame, before and after the text. */
	before?: ReactNode;
	after?: ReactNode;
}
export function Input({ size = "md", before, after, className, disabled, ...rest }: InputProps) {
	// Spread before `rest`, so attributes that the caller passes win over those from the row.
	const row = useRowLabel();
	return (
		<span
			className={classes("input", size !== "md" && `input-${size}`, className)}
			aria-disabled={disabled || undefined}
		>
			{before}
			<input dir="auto" {...row} {...rest} disabled={disabled} />
			{after}
		</span>
	);
}

export interface SearchFieldProps extends Omit<InputProps, "value" | "onChange" | "before" | "after"> {
	value: string;
	onChange: (value: string) => void;
}
/** Escape empties it, and goes on to what is around it only when there is nothing to empty. */
export function SearchField({
	value,
	onChange,
	onKeyDown,
	className,
	size = "sm",
	...rest
}: SearchFieldProps) {
	const { t } = useTranslation();
	return (
		<Input
			aria-label={rest.placeholder}
			{...rest}
			size={size}
			value={value}
			onChange={(event) => onChange(event.target.value)}
			onKeyDown={(event) => {
				// The caller's handler comes first, and can keep Escape for itself by stopping the
				// event.
				onKeyDown?.(event);
				if (event.key !== "Escape" || !value || event.isPropagationStopped()) return;
				event.stopPropagation();
				onChange("");
			}}
			className={classes("search", className)}
			before={<Icon of={Search} size="sm" />}
			after={
				value && (
					<button
						type="button"
						className="chip-x"
						aria-label={t("settingsPage.modelCardList.clearSearch")}
						onClick={(event) => {
							// The focus moves before the text is emptied: with an empty `value`
							// this button disappears, and the focus would be lost with it. The
							// parent is the frame that `Input` draws around both.
							event.currentTarget.parentElement?.querySelector("input")?.focus();
							onChange("");
						}}
					>
						<Icon of={X} size="sm" />
					</button>
				)
			}
		/>
	);
}
