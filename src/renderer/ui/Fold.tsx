import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";

interface FoldProps {
	title: ReactNode;
	/** Of the line that opens it. */
	titleClass?: string;
	className?: string;
	children: ReactNode;
}
/** What only some want to read, folded away at first. */
export const Fold = ({ title, titleClass = "font-semibold", className, children }: FoldProps) => (
	<details className={classes("group", className)}>
		<summary className={classes("flex cursor-pointer items-center gap-1", titleClass)}>
			<Icon of={ChevronRight} size="sm" className="group-open:rotate-90" />
			{title}
		</summary>
		{children}
	</details>
);
