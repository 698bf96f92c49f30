import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { useFirstMoment } from "./useFirstMoment.ts";

interface FloatingBarProps {
	/** How many are selected, or a question. */
	label: string;
	/** It is a question. Its answers appear where the button was that has asked, so a double click doesn't reach them. */
	isQuestion?: boolean;
	children: ReactNode;
	className?: string;
}
/** What can be done with a selection. Its buttons wrap below the words where there is no room. */
export function FloatingBar({ label, isQuestion = false, children, className }: FloatingBarProps) {
	const firstMoment = useFirstMoment({ of: String(isQuestion) });
	return (
		<div
			{...(isQuestion && firstMoment)}
			className={classes(
				"flex flex-wrap items-center gap-1.5 rounded-lg bg-raised py-1 ps-3.5 pe-1 shadow-md",
				className,
			)}
		>
			{/* A long question wraps beside its answers. */}
			<span className={classes("num me-auto", isQuestion && "grow basis-48 text-balance")} aria-live="polite">
				{label}
			</span>
			{children}
		</div>
	);
}
