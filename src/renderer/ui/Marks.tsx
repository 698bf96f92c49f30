import "./marks.css";
import { type CSSProperties, Fragment, type ReactNode } from "react";
import { classes } from "./classes.ts";

type Tone = "plain" | "primary" | "success" | "warning" | "danger" | "recording";

export function Badge({ tone = "plain", children }: { tone?: Tone | "outline"; children: ReactNode }) {
	return <span className={classes("badge", tone !== "plain" && `badge-${tone}`)}>{children}</span>;
}

/** Never alone: a word beside it says the same. "recording" means that a microphone is open. */
export function Dot({ tone = "plain" }: { tone?: Exclude<Tone, "danger"> }) {
	return <span aria-hidden="true" className={classes("dot", tone !== "plain" && `dot-${tone}`)} />;
}

/** Above nine it says "9+". */
export function Count({ of }: { of: number }) {
	return <span className="count">{of > 9 ? "9+" : of}</span>;
}

export function KeyCaps({ keys, isJoined }: { keys: readonly string[]; isJoined?: boolean }) {
	return (
		<span className="keys">
			{keys.map((key, index) => (
				<Fragment key={key}>
					{isJoined && index > 0 && <span>+</span>}
					<kbd className="kbd">{key}</kbd>
				</Fragment>
			))}
		</span>
	);
}

/** The only picture of sound; moves only while a microphone is open. */
export function LevelBars({ className }: { className?: string }) {
	return (
		<span className={classes("bars", className)} aria-hidden="true">
			<i />
			<i />
			<i />
			<i />
			<i />
		</span>
	);
}

export function Spinner({ size = "md", className }: { size?: "md" | "lg"; className?: string }) {
	return <span aria-hidden="true" className={classes("spinner", size === "lg" && "spinner-lg", className)} />;
}

/** Without a value it only says that work goes on. */
export function Progress({ percent, label }: { percent?: number | null; label: string }) {
	const value = typeof percent === "number" ? Math.round(Math.min(100, Math.max(0, percent))) : undefined;
	return (
		<div
			className="progress"
			role="progressbar"
			aria-label={label}
			aria-busy={value === undefined || undefined}
			aria-valuemin={0}
			aria-valuemax={100}
			aria-valuenow={value}
			style={value === undefined ? undefined : ({ "--value": `${value}%` } as CSSProperties)}
		>
			<i />
		</div>
	);
}
