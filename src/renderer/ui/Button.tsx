import "./button.css";
import "./marks.css";
import type { LucideIcon } from "lucide-react";
import type { ComponentPropsWithRef } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";

type Look = "plain" | "primary" | "danger" | "quiet" | "quiet-danger" | "outline-danger" | "stop";
const looks: Record<Look, string> = {
	plain: "",
	primary: "btn-primary",
	danger: "btn-danger",
	quiet: "btn-quiet",
	"quiet-danger": "btn-quiet btn-danger",
	/** Leads to the question before something is destroyed; the answer there is filled. */
	"outline-danger": "btn-outline-danger",
	stop: "btn-stop",
};
interface Common extends ComponentPropsWithRef<"button"> {
	look?: Look;
	/** 28, 32 or 40 px high. */
	size?: "sm" | "md" | "lg";
}

export interface ButtonProps extends Common {
	icon?: LucideIcon;
	isIconSolid?: boolean;
	/** A spinner takes the icon's place, and clicks do nothing until the work is done. The focus stays, unlike with `disabled`. */
	isBusy?: boolean;
}
export function Button(props: ButtonProps) {
	const {
		look = "plain",
		size = "md",
		icon,
		isIconSolid,
		isBusy,
		className,
		children,
		onClick,
		...rest
	} = props;
	return (
		<button
			type="button"
			{...rest}
			aria-busy={isBusy || undefined}
			aria-disabled={isBusy || undefined}
			onClick={isBusy ? undefined : onClick}
			className={classes("btn", looks[look], size !== "md" && `btn-${size}`, className)}
		>
			{isBusy ? (
				<span className="spinner" aria-hidden="true" />
			) : (
				icon && <Icon of={icon} size={isIconSolid ? "sm" : "md"} isSolid={isIconSolid} />
			)}
			{children}
		</button>
	);
}

export interface IconButtonProps extends Common {
	/** The button's name. */
	label: string;
	icon: LucideIcon;
}
/** Without a tip, for small windows and where the place says enough; else `IconButton`. */
export function BareIconButton(props: IconButtonProps) {
	const { look = "quiet", size = "sm", label, icon, className, children, ...rest } = props;
	return (
		<button
			type="button"
			aria-label={label}
			{...rest}
			className={classes("btn btn-icon", looks[look], size !== "md" && `btn-${size}`, className)}
		>
			<Icon of={icon} />
			{children}
		</button>
	);
}

/** Looks like a link and acts like a button. */
export function LinkButton({ className, ...rest }: ComponentPropsWithRef<"button">) {
	return <button type="button" {...rest} className={classes("btn-link", className)} />;
}

/** An action joined with the menu of its variants: two buttons side by side. */
export function SplitButton({ className, ...rest }: ComponentPropsWithRef<"span">) {
	return <span {...rest} className={classes("split", className)} />;
}
