import "./frames.css";
import { Check, type LucideIcon } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { announce } from "./announce.ts";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { useFirstMoment } from "./useFirstMoment.ts";

interface StepperProps {
	label: string;
	steps: readonly { title: string; icon?: LucideIcon }[];
	/** Counted from 0. */
	current: number;
}
/** Where one is on the way. */
export function Stepper({ label, steps, current }: StepperProps) {
	return (
		<ol className="stepper" aria-label={label}>
			{steps.map(({ title, icon }, index) => {
				const drawing = index < current ? Check : icon;
				return (
					<li
						key={title}
						className={index < current ? "done" : undefined}
						aria-current={index === current ? "step" : undefined}
					>
						{drawing && <Icon of={drawing} />}
						<span className="max-sm:sr-only">{title}</span>
					</li>
				);
			})}
		</ol>
	);
}

interface WizardFrameProps {
	title: string;
	/** Of a step whose title changes with what is chosen in it: it isn't another step then. */
	name?: string;
	description?: ReactNode;
	/** The `Stepper`, or nothing. */
	steps?: ReactNode;
	children: ReactNode;
	/** Stands above the buttons, which keep their places when it comes and goes. */
	notice?: ReactNode;
	/** The way back, at the left, and the way on, at the right; neither where the host has its own. */
	back?: ReactNode;
	next?: ReactNode;
	className?: string;
}
/** One step of several: only its middle scrolls. */
export function WizardFrame(props: WizardFrameProps) {
	const { title, name = title, description, steps, children, notice, back, next, className } = props;
	const heading = useRef<HTMLHeadingElement>(null);
	const firstMoment = useFirstMoment({ of: name }); // else a double click on "Next" skips a step
	// biome-ignore lint/correctness/useExhaustiveDependencies: a new name is a new step
	useEffect(() => {
		heading.current?.focus({ preventScroll: true });
		announce(heading.current?.textContent ?? ""); // a screen reader whose button has gone takes its new place in silence
	}, [name]);
	return (
		<section className={classes("wizard", className)}>
			<div className="scroll px-8 py-6">
				<div className="wizard-page">
					{steps && <div className="mb-5">{steps}</div>}
					<h1 ref={heading} tabIndex={-1} className="font-page text-2xl font-semibold outline-0">
						{title}
					</h1>
					{description && <p className="text-muted">{description}</p>}
					<div className="mt-5 grid gap-3">{children}</div>
				</div>
			</div>
			{notice}
			{(back || next) && (
				<footer {...firstMoment}>
					<div>{back}</div>
					<div>{next}</div>
				</footer>
			)}
		</section>
	);
}
