import type { LucideIcon } from "lucide-react";
import type { CSSProperties, ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";

interface ItemRowProps {
	title: string;
	onOpen: () => void;
	icon?: LucideIcon;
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
	/** Buttons that take the age's place under the pointer and on keyboard focus. */
	actions?: ReactNode;
	className?: string;
}
/** A row of a list on the desk: notes, conversations, sections of the settings. */
export function ItemRow(props: ItemRowProps) {
	const { title, onOpen, icon, marks, age, preview, current } = props;
	const { depth, lead, isDropTarget, actions, className } = props;
	return (
		<div
			className={classes("item", lead !== undefined && "tree", isDropTarget && "is-drop", className)}
			aria-current={current}
			style={depth ? ({ "--depth": depth } as CSSProperties) : undefined}
		>
			{/* Covers the row, so that the whole row opens and the actions still are buttons of their own. */}
			<button
				type="button"
				className="item-cover"
				aria-label={title}
				title={title}
				aria-current={current}
				onClick={onOpen}
			/>
			{lead !== undefined && <span className="lead">{lead}</span>}
			<span className="line">
				{icon && <Icon of={icon} />}
				<span className="title">{title}</span>
				{marks}
				{(age || actions) && (
					<span className="item-end">
						{age && <span className="age">{age}</span>}
						{actions && <span className="action">{actions}</span>}
					</span>
				)}
			</span>
			{preview && <span className="preview">{preview}</span>}
		</div>
	);
}

/** A group of settings: rows with the text left and the control right. */
export function Panel({ className, children }: { className?: string; children: ReactNode }) {
	return <div className={classes("panel", className)}>{children}</div>;
}

interface SettingRowProps {
	label: ReactNode;
	description?: ReactNode;
	children?: ReactNode;
	className?: string;
}
export function SettingRow({ label, description, children, className }: SettingRowProps) {
	return (
		<div className={classes("setting", className)}>
			<div>
				{label}
				{description && <small>{description}</small>}
			</div>
			{children}
		</div>
	);
}

export function SectionHead({ title, description }: { title: ReactNode; description?: ReactNode }) {
	return (
		<div className="section-head">
			<h3>{title}</h3>
			{description && <p>{description}</p>}
		</div>
	);
}
