import type { ReactNode } from "react";

/** The buttons below every screen of the flow; none where its host has its own. */
export interface StepFooter {
	back?: ReactNode;
	next?: ReactNode;
	className?: string;
}
