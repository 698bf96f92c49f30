/*
 * Builds the menu bar and hands it to the shell. installAppMenu has buildTemplate describe every
 * menu from scratch, so labels, registered hotkeys, the tray icon's presence and the overlay's
 * visibility are those of that moment and stay so until the next install. Entries that concern
 * notes or views go through tellControlPanel, which raises the control panel and sends it an
 * action name. The dictation entries and the Mac's settings entry call the window manager
 * directly, and role entries carry no click of their own.
 */
import { NOTE_INSPECTOR_ENABLED, UPLOAD_NAV_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { AppMenuAction } from "#types/notices.ts";
import type { MenuItem, MenuRole, Shell } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

interface MenuShell extends Pick<Shell, "menus"> {
	app: Pick<Shell["app"], "platform">;
	shortcuts: Pick<Shell["shortcuts"], "isRegistered">;
}
interface AppMenuParts {
	shell: MenuShell;
	windowManager: WindowManager;
}

const SEPARATOR: MenuItem = { type: "separator" };

/** Made anew for each change of the language, of the windows and of the overlay. A failure keeps the menu of before. */
export function installAppMenu(parts: AppMenuParts): void {
	// The template is finished before the shell is touched, so a throw while labels or window
	// state are read cannot leave half a menu installed.
	try {
		const menus = buildTemplate(parts);
		parts.shell.menus.setApplicationMenu(menus);
		// A menu given by role alone has no submenu, hence the default. Items without an
		// accelerator add nothing, so the log lists just the shortcuts that were really kept.
		const accelerators = menus.flatMap(({ submenu = [] }) =>
			submenu.flatMap((item) => item.accelerator ?? []),
		);
		const installed = { menus: menus.map(({ label, role }) => label ?? role), accelerators };
		debugLogger.info("Application menu installed", installed, "menu");
	} catch (error) {
		debugLogger.error("Failed to install application menu", errorMessage(error), "menu");
	}
}

/** All menus of the menu bar, in their order. */
export function buildTemplate(parts: AppMenuParts): MenuItem[] {
	const { shell, windowManager } = parts;
	const isMac = shell.app.platform === "darwin";
	const t = i18nMain.t;

	// The entry stays clickable when its accelerator is left out. If CmdOrCtrl+K is registered as
	// a hotkey, for example, the search entry has its label and click but no shortcut.
	// Registration is read while building, so a changed hotkey needs another install.
	const command = (label: string, accelerator: string, click: () => void): MenuItem => ({
		label,
		click,
		// A hotkey of the user that is the same combination must not also act in our windows.
		...(!shell.shortcuts.isRegistered(accelerator) && { accelerator }),
	});
	const inPanel = (label: string, accelerator: string, action: AppMenuAction): MenuItem =>
		command(label, accelerator, () => tellControlPanel(windowManager, action));
	const standard = (role: MenuRole, label?: string): MenuItem => (label ? { role, label } : { role });
	// Returns a list to spread, so a separator comes and goes with its entry. The items are
	// arguments and are therefore built even when the condition is false.
	const when = (isOn: boolean, ...items: MenuItem[]) => (isOn ? items : []);

	// Built on each platform but placed in the bar on darwin only. Settings and quit live here on
	// the Mac, which is why the file menu offers them elsewhere.
	const application: MenuItem = {
		label: t("menu.appLabel"),
		submenu: [
			standard("about"),
			SEPARATOR,
			command(t("appMenu.file.settings"), "CmdOrCtrl+,", () =>
				inBackground(debugLogger, "Opening the settings", () => windowManager.openSettings()),
			),
			SEPARATOR,
			standard("services"),
			SEPARATOR,
			standard("hide"),
			standard("hideOthers"),
			standard("unhide"),
			SEPARATOR,
			standard("quit", t("menu.quit")),
		],
	};
	const file: MenuItem = {
		label: t("appMenu.file.title"),
		submenu: [
			inPanel(t("appMenu.file.newNote"), "CmdOrCtrl+N", "new-note"),
			inPanel(t("appMenu.file.newWorkspace"), "Shift+CmdOrCtrl+N", "new-folder"),
			SEPARATOR,
			...when(
				UPLOAD_NAV_ENABLED,
				inPanel(t("appMenu.file.importAudio"), "Shift+CmdOrCtrl+I", "import-audio"),
				SEPARATOR,
			),
			inPanel(t("appMenu.file.exportNote"), "CmdOrCtrl+E", "export-note"),
			inPanel(t("appMenu.file.exportTranscript"), "Alt+CmdOrCtrl+E", "export-transcript"),
			SEPARATOR,
			...when(!isMac, inPanel(t("appMenu.file.settings"), "CmdOrCtrl+,", "open-settings")),
			standard("close", t("appMenu.file.closeWindow")),
			// Otherwise the tray icon's menu has it.
			...when(!isMac && !windowManager.hasTrayIcon(), SEPARATOR, standard("quit", t("menu.quit"))),
		],
	};
	const edit: MenuItem = {
		label: t("appMenu.edit.title"),
		submenu: [
			standard("undo", t("appMenu.edit.undo")),
			standard("redo", t("appMenu.edit.redo")),
			SEPARATOR,
			standard("cut", t("appMenu.edit.cut")),
			standard("copy", t("appMenu.edit.copy")),
			standard("paste", t("appMenu.edit.paste")),
			standard("selectAll", t("appMenu.edit.selectAll")),
			SEPARATOR,
			inPanel(t("appMenu.edit.search"), "CmdOrCtrl+K", "search"),
		],
	};
	const view: MenuItem = {
		label: t("appMenu.view.title"),
		submenu: [
			inPanel(t("appMenu.view.list"), "Alt+CmdOrCtrl+2", "toggle-list"),
			inPanel(t("appMenu.view.focus"), "Alt+CmdOrCtrl+F", "toggle-focus"),
			...when(
				NOTE_INSPECTOR_ENABLED,
				inPanel(t("appMenu.view.inspector"), "Alt+CmdOrCtrl+I", "toggle-inspector"),
			),
			SEPARATOR,
			standard("resetZoom", t("appMenu.view.actualSize")),
			standard("zoomIn", t("appMenu.view.zoomIn")),
			standard("zoomOut", t("appMenu.view.zoomOut")),
			SEPARATOR,
			standard("togglefullscreen", t("appMenu.view.fullScreen")),
		],
	};
	// Fixes the label for the lifetime of this menu.
	const isBarShown = windowManager.isDictationPanelVisible();
	const dictate: MenuItem = {
		label: t("appMenu.dictate.title"),
		submenu: [
			command(t("appMenu.dictate.toggle"), "Alt+CmdOrCtrl+D", () => windowManager.sendToggleDictation()),
			SEPARATOR,
			{
				label: isBarShown ? t("appMenu.dictate.hideBar") : t("appMenu.dictate.showBar"),
				// Asks again at the click, because the overlay may have changed since the label
				// was chosen.
				click: () => {
					if (windowManager.isDictationPanelVisible()) windowManager.hideDictationPanel();
					else windowManager.showDictationPanel({ focus: true });
				},
			},
		],
	};
	// Has no submenu of its own; the entries are left to the role.
	const window = standard("windowMenu", t("appMenu.window.title"));
	return [...when(isMac, application), file, edit, view, dictate, window];
}

/**
 * Without a control panel window the action is dropped, and no window is made for it. Restoring
 * covers a minimised panel and showing a hidden one, so the user sees the panel before the action
 * changes something in it.
 */
function tellControlPanel(windowManager: WindowManager, action: AppMenuAction): void {
	const window = windowManager.controlPanelWindow;
	if (!window) return;
	if (window.isMinimized) window.restore();
	window.show();
	window.focus();
	windowManager.sendToControlPanel("app-menu-action", { action });
}
