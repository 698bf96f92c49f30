/*
 * Ties the shared key listener to its Windows program; on other platforms it counts as
 * unsupported, and the base class does all the rest.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import { KeyListenerManager } from "./keyListenerManager.ts";

export class WindowsKeyManager extends KeyListenerManager {
	constructor(folders: AppFolders, platform: string = process.platform, log = debugLogger) {
		const isSupported = platform === "win32";
		super({ system: "Windows", isSupported, fileNames: ["windows-key-listener.exe"] }, folders, log);
	}
}
