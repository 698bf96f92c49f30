import "./menu.css";
import { Check, ChevronRight, type LucideIcon } from "lucide-react";
import { createContext, type KeyboardEvent, type ReactNode, useContext, useState } from "react";
import { classes } from "./classes.ts";
import { Icon } from "./Icon.tsx";
import { Popover, type PopoverProps } from "./Popover.tsx";

const CloseMenu = createContext<() => void>(() => {});

/** Arrow keys walk through the entries of this menu; a search field in it keeps its letters. */
const walk = (event: KeyboardEvent<HTMLElement>) => {
	const entries = [...event.currentTarget.querySelectorAll<HTMLElement>(".menu-item:not(:disabled)")];
	const index = entries.indexOf(document.activeElement as HTMLElement);
	const isTyping = event.target instanceof HTMLInputElement;
	const next = {
		ArrowDown: entries[(index + 1) % entries.length],
		ArrowUp: entries[(index <= 0 ? entries.length : index) - 1],
		Home: isTyping ? undefined : entries[0],
		End: isTyping ? undefined : entries.at(-1),
	}[event.key];
	if (!next) return;
	event.preventDefault();
	event.stopPropagation();
	next.focus();
};

export function Menu({ children, ...props }: Omit<PopoverProps, "children"> & { children: ReactNode }) {
	return (
		<Popover {...props} role="menu" onKeyDown={walk}>
			{(close) => <CloseMenu value={close}>{children}</CloseMenu>}
		</Popover>
	);
}

interface MenuItemProps {
	children: ReactNode;
	onSelect: () => void;
	icon?: LucideIcon;
	/** A key, a size or a state at the end of the line. */
	end?: ReactNode;
	/** Given, the entry is one of several choices, and the chosen one carries a check mark. */
	isChecked?: boolean;
	isDisabled?: boolean;
	isDanger?: boolean;
	staysOpen?: boolean;
}
export function MenuItem(props: MenuItemProps) {
	const close = useContext(CloseMenu);
	const { children, onSelect, icon, end, isChecked, isDisabled, isDanger, staysOpen } = props;
	return (
		<button
			type="button"
			role={isChecked === undefined ? "menuitem" : "menuitemradio"}
			aria-checked={isChecked}
			disabled={isDisabled}
			className={classes("menu-item", isDanger && "danger")}
			onClick={() => {
				if (!staysOpen) close();
				onSelect();
			}}
		>
			{icon && <Icon of={icon} />}
			<span className="truncate">{children}</span>
			{(end || isChecked) && <span className="end">{isChecked ? <Icon of={Check} size="sm" /> : end}</span>}
		</button>
	);
}

/** Opens beside its entry, by click, by the pointer resting on it or by the right arrow. */
export function SubMenu({
	label,
	icon,
	children,
}: {
	label: string;
	icon?: LucideIcon;
	children: ReactNode;
}) {
	const closeAll = useContext(CloseMenu);
	const [isOpen, setIsOpen] = useState(false);
	return (
		<Popover
			label={label}
			role="menu"
			side="right"
			isOpen={isOpen}
			onOpenChange={setIsOpen}
			onKeyDown={(event) => {
				if (event.key === "ArrowLeft" && !(event.target instanceof HTMLInputElement)) setIsOpen(false);
				else walk(event as KeyboardEvent<HTMLElement>);
				event.stopPropagation(); // the menu around it would walk too
			}}
			trigger={
				<button
					type="button"
					role="menuitem"
					className="menu-item"
					onPointerEnter={() => setIsOpen(true)}
					onKeyDown={(event) => event.key === "ArrowRight" && setIsOpen(true)}
				>
					{icon && <Icon of={icon} />}
					<span className="truncate">{label}</span>
					<span className="end">
						<Icon of={ChevronRight} size="sm" />
					</span>
				</button>
			}
		>
			<CloseMenu value={closeAll}>{children}</CloseMenu>
		</Popover>
	);
}

export function MenuLabel({ children }: { children: ReactNode }) {
	return <div className="menu-label">{children}</div>;
}

export function MenuLine() {
	return <hr />;
}
