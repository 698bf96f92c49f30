import type { Shell } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { AskInWindow } from "./askInWindow.ts";
import type { CommandRunner } from "./commandRunner.ts";
import { createDialogs } from "./dialogs.ts";
import type { DialogWords } from "./fileChoosers.ts";
import { createKeychain } from "./keychain.ts";
import { createMenus, type Menus, type WindowCommands } from "./menus.ts";
import { createNotifications } from "./notifications.ts";
import { SessionBus, sessionBusAddress } from "./sessionBus.ts";
import { createSystem } from "./system.ts";
import { createTrayFactory } from "./trayFactory.ts";

export interface ServiceDeps {
	platform: string;
	/** What children may see. */
	env: NodeJS.ProcessEnv;
	log: Log;
	commands: CommandRunner;
	appName: string;
	/** "corvalen.desktop"; asked each time, since the application sets it after the shell was made. */
	desktopEntry(): string;
	version: string;
	askInWindow: AskInWindow;
	words(): Promise<DialogWords>;
	windowCommands: WindowCommands;
	quit(): void;
	printError(text: string): void;
}

export interface Services
	extends Pick<Shell, "tray" | "notifications" | "keychain" | "system" | "dialogs" | "menus"> {
	menus: Menus;
	/** For hotkeys and other users of the session bus. */
	bus: SessionBus;
	/** Connects to the session bus and opens the keychain. Before that, nothing can be read from it. */
	start(): Promise<void>;
	close(): void;
}

export function createServices(deps: ServiceDeps): Services {
	const { platform, env, log, appName } = deps;
	const bus = new SessionBus(platform === "linux" ? sessionBusAddress(env) : null, log);
	const keychain = createKeychain({ platform, bus, log });
	const dialogs = createDialogs({ ...deps, bus });
	const showAbout = () =>
		inBackground(log, "About", dialogs.message({ message: appName, detail: `Version ${deps.version}` }));
	return {
		bus,
		keychain,
		dialogs,
		system: createSystem({ ...deps, bus }),
		notifications: createNotifications({ ...deps, bus }),
		tray: createTrayFactory({ platform, bus, log, id: appName.toLowerCase(), title: appName }),
		menus: createMenus({ ...deps, commands: deps.windowCommands, showAbout }),
		start: async () => {
			await bus.connect();
			await keychain.prepare();
		},
		close: () => bus.close(),
	};
}
