/*
 * Gives the gallery parts a common frame: a titled section, and a wrapping row for the samples
 * inside it.
 */
import type { ReactNode } from "react";

export function Group({ title, children }: { title: string; children: ReactNode }) {
	return (
		<section className="grid min-w-0 gap-3">
			<h2 className="text-sm font-semibold text-muted">{title}</h2>
			{children}
		</section>
	);
}

export function Line({ children, className = "" }: { children: ReactNode; className?: string }) {
	// The caller's classes are appended to the fixed ones.
	return <div className={`flex flex-wrap items-center gap-2.5 ${className}`}>{children}</div>;
}
