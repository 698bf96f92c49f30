import "./menu.css";
import { ContextMenu as BaseContextMenu } from "@base-ui/react/context-menu";
import { Menu as Base } from "@base-ui/react/menu";
import { ChevronRight, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { EntryLine, type EntryProps } from "./MenuEntry.tsx";
import type { PopoverProps } from "./Popover.tsx";
import { placeBeside } from "./place.ts";

interface MenuProps extends Omit<PopoverProps, "children"> {
	/** Entries, headings and lines. What people type into belongs in a `Popover`. */
	children: ReactNode;
}
export function Menu({ trigger, isOpen, onOpenChange, ...list }: MenuProps) {
	return (
		<Base.Root open={isOpen} onOpenChange={onOpenChange} modal={false}>
			<Base.Trigger render={trigger} />
			<MenuList {...list} />
		</Base.Root>
	);
}

type MenuListProps = Omit<MenuProps, "trigger" | "isOpen" | "onOpenChange">;
function MenuList({ label, className, children, ...place }: MenuListProps) {
	return (
		<Base.Portal>
			<Base.Positioner {...placeBeside(place)}>
				<Base.Popup aria-label={label} className={classes("menu scroll layer menu-scroll", className)}>
					{children}
				</Base.Popup>
			</Base.Positioner>
		</Base.Portal>
	);
}

interface ContextMenuProps {
	label: string;
	entries: ReactNode;
	/** The place that is pressed with the right button, or with the menu key while it has the focus. */
	children: ReactNode;
	className?: string;
}
export function ContextMenu({ label, entries, children, className }: ContextMenuProps) {
	return (
		<BaseContextMenu.Root>
			<BaseContextMenu.Trigger className={className}>{children}</BaseContextMenu.Trigger>
			<MenuList label={label} gap={0}>
				{entries}
			</MenuList>
		</BaseContextMenu.Root>
	);
}

export function MenuItem({ staysOpen = false, ...entry }: EntryProps & { staysOpen?: boolean }) {
	const { onSelect, isChecked, isDisabled, isDanger } = entry;
	return (
		<Base.Item
			role={isChecked === undefined ? "menuitem" : "menuitemradio"}
			aria-checked={isChecked}
			disabled={isDisabled}
			closeOnClick={!staysOpen}
			className={classes("menu-item", isDanger && "danger")}
			onClick={onSelect}
		>
			<EntryLine {...entry} />
		</Base.Item>
	);
}

interface SubMenuProps {
	label: string;
	icon?: LucideIcon;
	children: ReactNode;
}
/** Opens beside its entry, by click, by the pointer resting on it or by the right arrow. */
export function SubMenu({ label, icon, children }: SubMenuProps) {
	return (
		<Base.SubmenuRoot>
			<Base.SubmenuTrigger className="menu-item">
				<EntryLine icon={icon} end={<Icon of={ChevronRight} size="sm" />}>
					{label}
				</EntryLine>
			</Base.SubmenuTrigger>
			<MenuList label={label}>{children}</MenuList>
		</Base.SubmenuRoot>
	);
}

export function MenuLabel({ children }: { children: ReactNode }) {
	return <div className="menu-label">{children}</div>;
}

export function MenuLine() {
	return <hr />;
}
