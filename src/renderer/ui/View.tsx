import "./view.css";
import type { ReactNode } from "react";

interface ViewProps {
	title: string;
	description?: ReactNode;
	/** At the end of the head. */
	end?: ReactNode;
	children: ReactNode;
}
/** A view of the panel that isn't a document: one column in the middle of the sheet. */
export function View({ title, description, end, children }: ViewProps) {
	return (
		<main className="sheet scroll">
			<section className="view">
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
