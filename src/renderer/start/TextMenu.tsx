import "#renderer/ui/menu.css";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { classes } from "#renderer/ui/classes.ts";
import { EntryLine } from "#renderer/ui/MenuEntry.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { findTextCommands, runTextCommand, TEXT_KEYS, type TextCommand } from "./textCommands.ts";

const MARGIN_PX = 4;

interface Opened {
	x: number;
	y: number;
	commands: TextCommand[];
	/** Inside a dialog or panel that would close with a press beside it. */
	host: Element;
	/** By the menu key: Enter then takes the first entry. */
	isByKey: boolean;
}

/**
 * What a right click on text offers, in place of the browser's menu. The field keeps the focus, and with it what is
 * selected there: this menu hears the keys before the field does.
 */
export function TextMenu() {
	const [opened, setOpened] = useState<Opened | null>(null);
	useEffect(() => {
		const open = (event: MouseEvent) => {
			const { target, button, clientX: x, clientY: y } = event;
			if (event.defaultPrevented || !(target instanceof Element)) return;
			const commands = findTextCommands(target);
			const host = target.closest('[role="dialog"], [role="alertdialog"]') ?? document.body;
			setOpened(commands.length > 0 ? { x, y, commands, host, isByKey: button < 0 } : null);
		};
		addEventListener("contextmenu", open);
		return () => removeEventListener("contextmenu", open);
	}, []);
	if (!opened) return null;
	return createPortal(<Commands {...opened} onClose={() => setOpened(null)} />, opened.host);
}

function Commands({ x, y, commands, isByKey, onClose }: Opened & { onClose: () => void }) {
	const { t } = useTranslation();
	const menu = useRef<HTMLDivElement>(null);
	const [current, setCurrent] = useState(isByKey ? 0 : -1);

	useLayoutEffect(() => {
		const box = menu.current;
		if (!box) return;
		box.showPopover?.(); // above everything, whatever it stands in
		const keepInside = (wanted: number, size: number, room: number) =>
			`${Math.max(MARGIN_PX, Math.min(wanted, room - size - MARGIN_PX))}px`;
		box.style.left = keepInside(x, box.offsetWidth, innerWidth);
		box.style.top = keepInside(y, box.offsetHeight, innerHeight);
	}, [x, y]);

	const choose = (command: TextCommand | undefined) => {
		onClose();
		if (command) inBackground(logger, "A text command", () => runTextCommand(command));
	};
	useEffect(() => {
		const press = (event: KeyboardEvent) => {
			const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
			if (step) {
				const from = current < 0 && step < 0 ? 0 : current;
				setCurrent((from + step + commands.length) % commands.length);
			} else if (event.key === "Enter") choose(commands[current]);
			else onClose();
			if (!step && event.key !== "Enter" && event.key !== "Escape") return; // it is meant for the field
			event.preventDefault();
			event.stopPropagation();
		};
		const pressBeside = ({ target }: PointerEvent) => {
			if (!menu.current?.contains(target as Node)) onClose();
		};
		addEventListener("keydown", press, true);
		addEventListener("pointerdown", pressBeside, true);
		for (const event of ["blur", "resize", "wheel"]) addEventListener(event, onClose);
		return () => {
			removeEventListener("keydown", press, true);
			removeEventListener("pointerdown", pressBeside, true);
			for (const event of ["blur", "resize", "wheel"]) removeEventListener(event, onClose);
		};
	});

	return (
		<div
			ref={menu}
			popover="manual"
			role="menu"
			className="menu fixed inset-auto m-0 text-foreground"
			// The field keeps the focus, and whatever floats here stays open.
			onPointerDown={(event) => event.nativeEvent.stopPropagation()}
			onMouseDown={(event) => event.preventDefault()}
		>
			{commands.map((command, index) => (
				<button
					key={command}
					type="button"
					role="menuitem"
					tabIndex={-1}
					className={classes("menu-item", index === current && "is-hover")}
					onPointerEnter={() => setCurrent(index)}
					onClick={() => choose(command)}
				>
					<EntryLine end={formatHotkeyLabel(`CommandOrControl+${TEXT_KEYS[command]}`)}>
						{t(`appMenu.edit.${command}`)}
					</EntryLine>
				</button>
			))}
		</div>
	);
}
