import "./view.css";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";

interface ViewProps {
	/** The way back, above the title. */
	back?: ReactNode;
	title: ReactNode;
	description?: ReactNode;
	/** At the end of the head. */
	end?: ReactNode;
	className?: string;
	children: ReactNode;
}
/** A view of the panel that isn't a document: one column in the middle of the sheet. */
export function View({ back, title, description, end, className, children }: ViewProps) {
	return (
		<main className="sheet scroll">
			<section className={classes("view", back ? "pt-3.5!" : undefined, className)}>
				{back}
				<header>
					<div className="grow">
						<h1>{title}</h1>
						{description && <p className="muted">{description}</p>}
					</div>
					{end}
				</header>
				{children}
			</section>
		</main>
	);
}
