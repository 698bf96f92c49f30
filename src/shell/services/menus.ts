/*
 * Keeps the application menu and carries out what is chosen from it, by pointer or by keys.
 * `setApplicationMenu` turns the menu into ready items, which the other two methods share:
 * `openApplicationMenu` shows them in a popup and gets an id back, and `press` searches them by
 * accelerator. Both ways end in `choose`. While there are no items, no popup opens and no press is
 * taken.
 */
import type { MenuRole, ShellMenus, ShellWindow } from "#types/shell.ts";
import { acceleratorFor, type KeyPress } from "./accelerators.ts";
import type { AskInWindow } from "./askInWindow.ts";
import { menuPage } from "./menuPage.ts";
import { findByAccelerator, findById, type ReadyItem, readyMenu } from "./menuRules.ts";

type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";
/** What menu roles do to a window, beyond what the application itself may do with it. */
export interface WindowCommands {
	edit(window: ShellWindow, command: EditCommand): void;
	zoom(window: ShellWindow, change: "in" | "out" | "reset"): void;
	toggleFullscreen(window: ShellWindow): void;
	toggleDevTools(window: ShellWindow): void;
}
export interface MenuDeps {
	platform: string;
	askInWindow: AskInWindow;
	commands: WindowCommands;
	quit(): void;
	showAbout(): void;
}
export interface Menus extends ShellMenus {
	/** A key press that a page of ours left over. True when a menu item took it. */
	press(window: ShellWindow, press: KeyPress): boolean;
}

export function createMenus(deps: MenuDeps): Menus {
	const { platform, commands } = deps;
	let items: ReadyItem[] = [];

	const nothing = () => {};
	// Typed over every `MenuRole`, so a new role doesn't compile until it has an entry here.
	const roles: Record<MenuRole, (window: ShellWindow) => void> = {
		about: deps.showAbout,
		quit: deps.quit,
		close: (window) => window.close(),
		minimize: (window) => window.minimize(),
		undo: (window) => commands.edit(window, "undo"),
		redo: (window) => commands.edit(window, "redo"),
		cut: (window) => commands.edit(window, "cut"),
		copy: (window) => commands.edit(window, "copy"),
		paste: (window) => commands.edit(window, "paste"),
		selectAll: (window) => commands.edit(window, "selectAll"),
		resetZoom: (window) => commands.zoom(window, "reset"),
		zoomIn: (window) => commands.zoom(window, "in"),
		zoomOut: (window) => commands.zoom(window, "out"),
		togglefullscreen: commands.toggleFullscreen,
		reload: (window) => window.page.reload(),
		toggleDevTools: commands.toggleDevTools,
		windowMenu: nothing, // opens its submenu
		// macOS carries these out itself.
		services: nothing,
		hide: nothing,
		hideOthers: nothing,
		unhide: nothing,
	};
	const choose = ({ source }: ReadyItem, window: ShellWindow) => {
		// An item's own `click` replaces what its role would do; an item with neither does
		// nothing.
		if (source.click) source.click();
		else if (source.role) roles[source.role](window);
	};

	return {
		setApplicationMenu: (menu) => {
			items = menu ? readyMenu(menu, platform) : [];
		},
		openApplicationMenu: async (window, at) => {
			if (items.length === 0) return;
			const { x, y } = window.bounds;
			// `at` counts from the window's corner and the popup wants screen coordinates: a
			// window at x 100 and an `at.x` of 8 give 108.
			const id = await deps.askInWindow({ ...menuPage(items), popupAt: { x: x + at.x, y: y + at.y } });
			// Null means that nothing was chosen. An id that belongs to no enabled item is dropped
			// in the same way.
			const item = id === null ? null : findById(items, id);
			// The window may have gone while the popup was waiting for an answer.
			if (!item || window.isDestroyed) return;
			// The focus comes back before the item acts, because the editing roles work on the
			// field that has it.
			window.focus();
			choose(item, window);
		},
		press: (window, press) => {
			const accelerator = acceleratorFor(press);
			const item = accelerator && findByAccelerator(items, accelerator);
			// False leaves the key to the caller. Copy and the other editing roles end here too,
			// as their items carry no accelerator to find.
			if (!item) return false;
			choose(item, window);
			return true;
		},
	};
}
