import "./segmented.css";
import type { LucideIcon } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useContext, useLayoutEffect, useRef, useState } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { RowLabelContext } from "./rowLabel.ts";

export interface Segment<V extends string> {
	value: V;
	label: ReactNode;
	icon?: LucideIcon;
	isDisabled?: boolean;
	/** A tip, such as why it can't be chosen. */
	title?: string;
}
interface SegmentedProps<V extends string> {
	/** The name of the whole switcher. */
	label: string;
	value: V;
	onChange: (value: V) => void;
	segments: readonly Segment<V>[];
	/** "tabs" show another page, "choice" sets a value. */
	kind?: "choice" | "tabs";
	size?: "sm" | "md";
	/** For choices that take something away: passing one by isn't choosing it. */
	isChosenByPress?: boolean;
	className?: string;
}
const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** One stop for the Tab key; the arrow keys choose, or only move. */
export function Segmented<V extends string>(props: SegmentedProps<V>) {
	const {
		label,
		value,
		onChange,
		segments,
		kind = "choice",
		size = "sm",
		isChosenByPress,
		className,
	} = props;
	const row = useContext(RowLabelContext);
	const box = useRef<HTMLDivElement>(null);
	const [tile, setTile] = useState<{ translate: string; width: number; transition?: "none" } | null>(null);
	const placedValue = useRef<V>(undefined);

	// The tile follows the chosen button wherever fonts, texts, languages and other buttons put it. Only to another one it slides.
	useLayoutEffect(() => {
		const frame = box.current;
		if (!frame) return;
		const place = () => {
			const chosen = frame.querySelector<HTMLElement>(`[data-value="${CSS.escape(value)}"]`);
			const next = chosen && {
				translate: `${chosen.offsetLeft}px`,
				width: chosen.offsetWidth,
				...(placedValue.current === value && { transition: "none" as const }),
			};
			placedValue.current = value;
			setTile((now) => (now?.translate === next?.translate && now?.width === next?.width ? now : next));
		};
		place();
		const watch = new ResizeObserver(place);
		watch.observe(frame);
		for (const button of frame.querySelectorAll("button")) watch.observe(button);
		return () => watch.disconnect();
	});

	const move = (event: KeyboardEvent) => {
		const step = steps[event.key];
		if (!step) return;
		event.preventDefault();
		const open = segments.filter((segment) => !segment.isDisabled);
		const { value: from } = (event.target as HTMLElement).dataset; // a choice that was refused isn't the value
		const index = open.findIndex((segment) => segment.value === from);
		const next = open[(index + step + open.length) % open.length];
		if (!next) return;
		if (!isChosenByPress) onChange(next.value);
		box.current?.querySelector<HTMLElement>(`[data-value="${CSS.escape(next.value)}"]`)?.focus();
	};
	const state = (isChosen: boolean) =>
		kind === "tabs"
			? { role: "tab", "aria-selected": isChosen }
			: { role: "radio", "aria-checked": isChosen };
	const hasChoice = segments.some((segment) => segment.value === value);

	return (
		<div
			ref={box}
			role={kind === "tabs" ? "tablist" : "radiogroup"}
			aria-label={label}
			aria-describedby={row?.note}
			className={classes("segmented", size === "md" && "segmented-md", className)}
			onKeyDown={move}
		>
			{tile && <span className="tile" style={tile} />}
			{segments.map((segment, index) => (
				<button
					key={segment.value}
					type="button"
					data-value={segment.value}
					{...state(segment.value === value)}
					tabIndex={segment.value === value || (!hasChoice && index === 0) ? 0 : -1}
					disabled={segment.isDisabled}
					title={segment.title}
					onClick={() => onChange(segment.value)}
				>
					{segment.icon && <Icon of={segment.icon} size="sm" />}
					{segment.label}
				</button>
			))}
		</div>
	);
}
