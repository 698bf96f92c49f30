/*
 * Renders the messages that stand where content is missing, has failed or needs a remark. A
 * failure is drawn by the same component as an empty place, with a warning icon and the raw error
 * text put into its description. The banner is separate and carries its own tone and buttons.
 * Nothing here holds state.
 */
import "./monoBox.css";
import "./places.css";
import { CircleAlert, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon, Mark } from "./Icon.tsx";

interface EmptyStateProps {
	icon?: LucideIcon;
	title: string;
	description?: ReactNode;
	/** How to begin. */
	action?: ReactNode;
	className?: string;
}
/** Says what will be here and how to begin. */
export function EmptyState({ icon, title, description, action, className }: EmptyStateProps) {
	return (
		<div className={classes("empty scroll", className)}>
			{icon ? <Icon of={icon} /> : <Mark size={28} />}
			<b>{title}</b>
			{description && <span>{description}</span>}
			{action}
		</div>
	);
}

/** Says what failed and offers the next step. `detail` is the raw text. */
export function ErrorState({ detail, description, ...rest }: EmptyStateProps & { detail?: string }) {
	// The icon stands before the spread props, so a caller's own icon replaces it. Without
	// description and detail the value stays falsy, and no empty element is drawn.
	return (
		<EmptyState
			icon={CircleAlert}
			{...rest}
			description={
				(description || detail) && (
					<>
						{description}
						{detail && <span className="mono-box scroll mt-1 block max-h-32 select-text">{detail}</span>}
					</>
				)
			}
		/>
	);
}

interface BannerProps {
	icon: LucideIcon;
	tone?: "primary" | "quiet" | "warning" | "danger";
	children: ReactNode;
	/** Buttons at the end. */
	actions?: ReactNode;
	className?: string;
}
export function Banner({ icon, tone = "primary", children, actions, className }: BannerProps) {
	// The primary tone is the plain look and adds no class; "warning" adds `banner-warning`.
	return (
		<div className={classes("banner", tone !== "primary" && `banner-${tone}`, className)} role="status">
			<div className="banner-text">
				<Icon of={icon} />
				<div className="grow">{children}</div>
			</div>
			{actions}
		</div>
	);
}
