import "./menu.css";
import { Check, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";

export interface EntryProps {
	children: ReactNode;
	onSelect: () => void;
	icon?: LucideIcon;
	/** What the entry does, below its name. */
	description?: string;
	/** A key, a size or a state at the end of the line. */
	end?: ReactNode;
	/** Given, the entry is one of several choices, and the chosen one carries a check mark. */
	isChecked?: boolean;
	isDisabled?: boolean;
	isDanger?: boolean;
}

/** What stands in the line of an entry. */
export function EntryLine({ children, icon, description, end, isChecked }: Omit<EntryProps, "onSelect">) {
	return (
		<>
			{icon && <Icon of={icon} />}
			<span className="min-w-0">
				<span className="block truncate">{children}</span>
				{description && <small>{description}</small>}
			</span>
			{(end || isChecked) && (
				<span className="end">
					{end}
					{isChecked && <Icon of={Check} size="sm" />}
				</span>
			)}
		</>
	);
}

/** An entry that is a plain button, for panels that hold more than entries, and for small windows. */
export function MenuEntry({ onSelect, ...line }: EntryProps) {
	const { isChecked, isDisabled, isDanger } = line;
	return (
		<button
			type="button"
			aria-pressed={isChecked}
			disabled={isDisabled}
			className={classes("menu-item", isDanger && "danger")}
			// The second half of a double click would undo the first.
			onClick={({ detail }) => detail < 2 && onSelect()}
		>
			<EntryLine {...line} />
		</button>
	);
}
