import "./rows.css";
import type { LucideIcon } from "lucide-react";
import { type CSSProperties, type ReactNode, useId, useMemo } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { RowLabelContext } from "./rowLabel.ts";
import { Toggle, type ToggleProps } from "./Toggle.tsx";
import type { RowDrag } from "./useRowDrag.ts";

interface ItemRowProps {
	title: string;
	onOpen: () => void;
	icon?: LucideIcon;
	/** What it belongs to, before the title. */
	place?: string;
	/** Small marks behind the title. */
	marks?: ReactNode;
	age?: string;
	preview?: string;
	/** The open row; "page" in navigation. */
	current?: boolean | "page";
	depth?: number;
	/** A fold mark or the like, in a column of its own, so that the titles of a tree line up. */
	lead?: ReactNode;
	isDropTarget?: boolean;
	/** What `useRowDrag` gives for this row. */
	drag?: RowDrag;
	/** Buttons that take the age's place under the pointer and on keyboard focus. */
	actions?: ReactNode;
	/** Why the row can't be opened. */
	refusal?: string;
	/** What whoever sees the list knows by the row's place in it. */
	description?: string;
	/** -1 where the arrow keys lead to it. */
	tabIndex?: number;
	className?: string;
}
/** A row of a list on the desk: notes, conversations, sections of the settings. */
export function ItemRow(props: ItemRowProps) {
	const { title, onOpen, icon, place, marks, age, preview, current } = props;
	const { depth, lead, drag, isDropTarget = drag?.isDropTarget, actions, refusal, className } = props;
	const { description = refusal } = props;
	return (
		<div
			className={classes(
				"item",
				lead !== undefined && "tree",
				drag?.isDragged && "is-dragged",
				isDropTarget && "is-drop",
				className,
			)}
			aria-current={current || undefined}
			{...drag?.events}
			style={depth ? ({ "--depth": depth } as CSSProperties) : undefined}
		>
			{/* Covers the row, so that the whole row opens and the actions still are buttons of their own. */}
			<button
				type="button"
				className="item-cover"
				aria-label={title}
				title={refusal ?? title}
				aria-description={description}
				aria-disabled={refusal ? true : undefined}
				aria-current={current || undefined}
				tabIndex={props.tabIndex}
				onClick={refusal ? undefined : onOpen}
			/>
			{lead !== undefined && <span className="lead">{lead}</span>}
			<span className="line">
				{icon && <Icon of={icon} />}
				{place && (
					<span className="flex max-w-2/5 shrink-0 gap-1 text-muted">
						<span className="truncate">{place}</span>›
					</span>
				)}
				<span className="title" dir="auto" aria-hidden="true">
					{title}
				</span>
				{marks}
				{(age || actions) && (
					<span className="item-end">
						{age && <span className="age">{age}</span>}
						{actions && <span className="action">{actions}</span>}
					</span>
				)}
			</span>
			{preview && (
				<span className="preview" dir="auto">
					{preview}
				</span>
			)}
		</div>
	);
}

interface SectionHeadProps {
	/** For those who lead here: the search of the settings, links in notices. */
	id?: string;
	title: ReactNode;
	/** For what is named by the title. */
	titleId?: string;
	description?: ReactNode;
}
export function SectionHead({ id, title, titleId, description }: SectionHeadProps) {
	return (
		<div className="section-head" id={id} tabIndex={id ? -1 : undefined}>
			<h3 id={titleId}>{title}</h3>
			{description && <p>{description}</p>}
		</div>
	);
}

interface SettingGroupProps extends Omit<SectionHeadProps, "titleId"> {
	children: ReactNode;
}
/** Settings that belong together, under their title. */
export function SettingGroup({ children, ...head }: SettingGroupProps) {
	const titleId = useId();
	return (
		<>
			<SectionHead {...head} titleId={titleId} />
			<div className="panel" role="group" aria-labelledby={titleId}>
				{children}
			</div>
		</>
	);
}

interface SettingRowProps {
	label: ReactNode;
	description?: ReactNode;
	children?: ReactNode;
}
/** The text left, the control right: the text names the control, and pressing it presses the control. */
export function SettingRow({ label, description, children }: SettingRowProps) {
	const id = useId();
	const row = useMemo(
		() => ({ control: id, label: `${id}-label`, note: description ? `${id}-note` : undefined }),
		[id, description],
	);
	return (
		<div className="setting">
			<div>
				<label htmlFor={row.control} id={row.label}>
					{label}
				</label>
				{description && <small id={row.note}>{description}</small>}
			</div>
			<RowLabelContext value={row}>{children}</RowLabelContext>
		</div>
	);
}

interface ToggleRowProps extends Pick<ToggleProps, "checked" | "onChange" | "isBusy"> {
	label: string;
	description?: string;
}
export function ToggleRow({ label, description, ...toggle }: ToggleRowProps) {
	return (
		<SettingRow label={label} description={description}>
			<Toggle {...toggle} />
		</SettingRow>
	);
}
