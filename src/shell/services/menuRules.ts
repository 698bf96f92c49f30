import type { MenuItem, MenuRole } from "#types/shell.ts";
import { acceleratorText, parseAccelerator } from "./accelerators.ts";

interface RoleDefaults {
	label: string;
	accelerator?: string;
	/** Not listed on other systems. */
	isMacOnly?: true;
	/** The browser carries these keys out itself, in the field that has the focus. */
	isEditing?: true;
}
const ROLES: Record<MenuRole, RoleDefaults> = {
	about: { label: "About" },
	services: { label: "Services", isMacOnly: true },
	hide: { label: "Hide", accelerator: "Command+H", isMacOnly: true },
	hideOthers: { label: "Hide Others", accelerator: "Command+Alt+H", isMacOnly: true },
	unhide: { label: "Show All", isMacOnly: true },
	quit: { label: "Quit", accelerator: "CmdOrCtrl+Q" },
	close: { label: "Close Window", accelerator: "CmdOrCtrl+W" },
	minimize: { label: "Minimize", accelerator: "CmdOrCtrl+M" },
	undo: { label: "Undo", accelerator: "CmdOrCtrl+Z", isEditing: true },
	redo: { label: "Redo", accelerator: "Shift+CmdOrCtrl+Z", isEditing: true },
	cut: { label: "Cut", accelerator: "CmdOrCtrl+X", isEditing: true },
	copy: { label: "Copy", accelerator: "CmdOrCtrl+C", isEditing: true },
	paste: { label: "Paste", accelerator: "CmdOrCtrl+V", isEditing: true },
	selectAll: { label: "Select All", accelerator: "CmdOrCtrl+A", isEditing: true },
	resetZoom: { label: "Actual Size", accelerator: "CmdOrCtrl+0" },
	zoomIn: { label: "Zoom In", accelerator: "CmdOrCtrl+Plus" },
	zoomOut: { label: "Zoom Out", accelerator: "CmdOrCtrl+-" },
	togglefullscreen: { label: "Toggle Full Screen", accelerator: "F11" },
	reload: { label: "Reload", accelerator: "CmdOrCtrl+R" },
	toggleDevTools: { label: "Toggle Developer Tools", accelerator: "Shift+CmdOrCtrl+I" },
	windowMenu: { label: "Window" },
};
const SAME_KEY: Record<string, string> = {
	"Control+=": "Control++", // zooming in needs no Shift
	"Control+Shift++": "Control++",
	"Control+Shift+=": "Control++",
};

/** An item with everything that its role implies, ready to be drawn and found. */
export interface ReadyItem {
	id: string;
	type: NonNullable<MenuItem["type"]>;
	label: string;
	/** As drawn: "Ctrl+Shift+N". */
	keys: string;
	/** As pressed; null where only drawn, or left to the browser. */
	accelerator: string | null;
	isChecked: boolean;
	isEnabled: boolean;
	submenu: ReadyItem[];
	source: MenuItem;
}

export function readyMenu(items: MenuItem[], platform: string, prefix = ""): ReadyItem[] {
	const ready = items
		.filter(({ role }) => !role || !ROLES[role].isMacOnly || platform === "darwin")
		.map((source, index): ReadyItem => {
			const role = source.role && ROLES[source.role];
			const id = `${prefix}${index}`;
			const children = source.submenu ?? (source.role === "windowMenu" ? WINDOW_MENU : undefined);
			const parsed = parseAccelerator(source.accelerator ?? role?.accelerator ?? "", platform);
			const isPressed = parsed && source.registersAccelerator !== false && !role?.isEditing;
			return {
				id,
				type: source.type ?? (children ? "submenu" : "normal"),
				label: source.label ?? role?.label ?? "",
				keys: parsed ? acceleratorText(parsed).replace("Control", "Ctrl") : "",
				accelerator: isPressed ? acceleratorText(parsed) : null,
				isChecked: source.isChecked === true,
				isEnabled: source.isEnabled !== false,
				submenu: children ? readyMenu(children, platform, `${id}.`) : [],
				source,
			};
		});
	return withoutStraySeparators(ready);
}
const WINDOW_MENU: MenuItem[] = [{ role: "minimize" }, { role: "close" }];

/** Items left out for this system must not leave two lines in a row, nor one at an end. */
function withoutStraySeparators(items: ReadyItem[]): ReadyItem[] {
	const kept = items.filter(
		(item, index) => item.type !== "separator" || (index > 0 && items[index - 1]?.type !== "separator"),
	);
	return kept.at(-1)?.type === "separator" ? kept.slice(0, -1) : kept;
}

function* allItems(items: ReadyItem[]): Generator<ReadyItem> {
	for (const item of items) {
		yield item;
		if (item.isEnabled) yield* allItems(item.submenu);
	}
}

export const findById = (items: ReadyItem[], id: string): ReadyItem | null =>
	[...allItems(items)].find((item) => item.id === id && item.isEnabled) ?? null;

/** The first item wins where two have the same keys. */
export function findByAccelerator(items: ReadyItem[], pressed: string): ReadyItem | null {
	const wanted = SAME_KEY[pressed] ?? pressed;
	return [...allItems(items)].find((item) => item.accelerator === wanted && item.isEnabled) ?? null;
}
