import "./card.css";
import "./rows.css";
import { type ReactNode, useId } from "react";
import { classes } from "./classes.ts";

interface CardProps {
	title: string;
	/** Before the title, beside it, and at the end of its line. */
	before?: ReactNode;
	badge?: ReactNode;
	end?: ReactNode;
	isChosen?: boolean;
	isDisabled?: boolean;
	/** Pressing it again would change nothing. It keeps the focus, and the Tab key passes it by. */
	isSettled?: boolean;
	/** Given, the whole card can be pressed; buttons in `footer` still are buttons of their own. */
	onChoose?: () => void;
	children?: ReactNode;
	/** State left, action right. */
	footer?: ReactNode;
	className?: string;
}
/** A thing that acts on its own: a model, a setup, a recording. */
export function Card(props: CardProps) {
	const {
		title,
		before,
		badge,
		end,
		isChosen,
		isDisabled,
		isSettled,
		onChoose,
		children,
		footer,
		className,
	} = props;
	const id = useId();
	return (
		<article id={id} className={classes("card", isChosen && "is-chosen", className)}>
			{onChoose && (
				<button
					type="button"
					className="item-cover"
					aria-label={title}
					aria-describedby={id}
					aria-pressed={isChosen}
					disabled={isDisabled}
					aria-disabled={isSettled || undefined}
					tabIndex={isSettled ? -1 : undefined}
					onClick={isSettled ? undefined : onChoose}
				/>
			)}
			<header>
				{before}
				{/* Its button has read it already */}
				<b className="min-w-0 font-semibold wrap-anywhere" aria-hidden={onChoose !== undefined}>
					{title}
				</b>
				{badge}
				{end && <span className="ms-auto text-sm text-muted">{end}</span>}
			</header>
			{children}
			{footer && <footer>{footer}</footer>}
		</article>
	);
}

export function Facts({ facts }: { facts: readonly { label: string; value: ReactNode }[] }) {
	return (
		<dl className="facts">
			{facts.map(({ label, value }) => (
				<div key={label}>
					<dt>{label}</dt>
					<dd>{value}</dd>
				</div>
			))}
		</dl>
	);
}

interface GradeProps {
	value: number;
	of: number;
	/** Bars say how good, dots how much. A word beside them says the same. */
	kind?: "bars" | "dots";
	className?: string;
}
export function Grade({ value, of, kind = "bars", className }: GradeProps) {
	return (
		<span aria-hidden="true" className={classes(kind === "bars" ? "grade" : "pips", className)}>
			{Array.from({ length: of }, (_, step) => (
				<i
					// biome-ignore lint/suspicious/noArrayIndexKey: they never change places
					key={step}
					className={step < value ? "on" : undefined}
					style={kind === "bars" ? { height: 4 + 2 * step } : undefined}
				/>
			))}
		</span>
	);
}
