import "./menu.css";
import { ContextMenu as BaseContextMenu } from "@base-ui/react/context-menu";
import { Menu as Base } from "@base-ui/react/menu";
import { ChevronRight, type LucideIcon } from "lucide-react";
import type { FocusEvent, ReactNode } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { EntryLine, type EntryProps } from "./MenuEntry.tsx";
import { type PopoverProps, useIsOpen } from "./Popover.tsx";
import { placeBeside } from "./place.ts";
import { useTextBehind } from "./writtenText.ts";

interface MenuProps extends Omit<PopoverProps, "children"> {
	/** Entries, headings and lines, and the fields of `MenuFields.tsx`. */
	children: ReactNode;
	/** The pointer then takes no focus from what is being typed. */
	hasFields?: boolean;
}
export function Menu({ trigger, hasFields, isOpen: isOpenThere, onOpenChange, ...list }: MenuProps) {
	const [isOpen, setIsOpen] = useIsOpen({ isOpen: isOpenThere, onOpenChange });
	return (
		<Base.Root open={isOpen} onOpenChange={setIsOpen} modal={false} highlightItemOnHover={!hasFields}>
			<Base.Trigger render={trigger} />
			<MenuList isOpen={isOpen} {...list} />
		</Base.Root>
	);
}

/** Where a `RowMenu` opens: a button, or the place of a right click. */
export type MenuAnchor = Element | { getBoundingClientRect(): DOMRect };
export const anchorAt = ({ clientX, clientY }: { clientX: number; clientY: number }): MenuAnchor => ({
	getBoundingClientRect: () => new DOMRect(clientX, clientY),
});

interface RowMenuProps extends Omit<MenuProps, "trigger" | "onOpenChange"> {
	anchor: MenuAnchor | undefined;
	onClose: () => void;
}
/** One menu for all rows of a list: the row that was pressed says where, and what is in it. */
export function RowMenu({ isOpen, onClose, hasFields, ...list }: RowMenuProps) {
	return (
		<Base.Root
			open={isOpen}
			onOpenChange={(next) => !next && onClose()}
			modal={false}
			highlightItemOnHover={!hasFields}
		>
			<MenuList startsAtEntry isOpen={isOpen} {...list} />
		</Base.Root>
	);
}

interface MenuListProps extends Omit<MenuProps, "trigger" | "onOpenChange" | "hasFields"> {
	/** Else it stands beside its trigger. */
	anchor?: MenuAnchor | undefined;
	/** Without a trigger the library doesn't know that a key has opened it. */
	startsAtEntry?: boolean;
}
function MenuList({ anchor, label, className, children, startsAtEntry, isOpen, ...place }: MenuListProps) {
	return (
		<Base.Portal>
			<Base.Positioner {...placeBeside(place)} anchor={anchor}>
				<MenuPopup {...{ label, className, children, startsAtEntry, isOpen }} />
			</Base.Positioner>
		</Base.Portal>
	);
}

type MenuPopupProps = Pick<MenuListProps, "label" | "className" | "children" | "startsAtEntry" | "isOpen">;
/** `isOpen` is for those that don't lie in another menu, to which the keyboard returns. */
function MenuPopup({ label, className, children, startsAtEntry, isOpen = false }: MenuPopupProps) {
	const goToEntry = ({ target, currentTarget, relatedTarget }: FocusEvent<HTMLElement>) => {
		const isOpenedByKey =
			target === currentTarget && !currentTarget.contains(relatedTarget) && target.matches(":focus-visible");
		if (isOpenedByKey)
			target.querySelector<HTMLElement>('[role^="menuitem"]:not([aria-disabled="true"])')?.focus();
	};
	return (
		<Base.Popup
			finalFocus={useTextBehind(isOpen)}
			onFocus={startsAtEntry ? goToEntry : undefined}
			aria-label={label}
			className={classes("menu scroll layer menu-scroll", className)}
		>
			{children}
		</Base.Popup>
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
	hasFields?: boolean;
	children: ReactNode;
}
/** Opens beside its entry, by click, by the pointer resting on it or by the right arrow. */
export function SubMenu({ label, icon, hasFields, children }: SubMenuProps) {
	return (
		<Base.SubmenuRoot highlightItemOnHover={!hasFields}>
			<Base.SubmenuTrigger className="menu-item">
				<EntryLine icon={icon} end={<Icon of={ChevronRight} size="sm" />}>
					{label}
				</EntryLine>
			</Base.SubmenuTrigger>
			<MenuList label={label}>{children}</MenuList>
		</Base.SubmenuRoot>
	);
}

/** Entries under their heading, which is read aloud with them. */
export function MenuGroup({ label, children }: { label: string; children: ReactNode }) {
	return (
		<Base.Group>
			<Base.GroupLabel className="menu-label">{label}</Base.GroupLabel>
			{children}
		</Base.Group>
	);
}

export function MenuLabel({ children }: { children: ReactNode }) {
	return <div className="menu-label">{children}</div>;
}

export function MenuLine() {
	return <hr />;
}
