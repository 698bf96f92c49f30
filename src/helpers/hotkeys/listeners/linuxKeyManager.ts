import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AppFolders } from "#helpers/app/processes/helperPrograms.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { Log } from "#utils/lib/log.ts";
import { KeyListenerManager } from "./keyListenerManager.ts";

const WATCHDOG_MS = 30_000;

/**
 * A keyboard that is unplugged while a key is down never reports its release. Our own listener program says
 * KEY_HELD from time to time while it is sure of the key; when it falls silent, the key counts as released.
 */
export class LinuxKeyManager extends KeyListenerManager {
	private watchdogTimer: NodeJS.Timeout | undefined;

	constructor(folders: AppFolders, platform: string = process.platform, log: Log = debugLogger) {
		const fileNames = [`linux-key-listener-${process.arch}`, "linux-key-listener"];
		super({ system: "Linux", isSupported: platform === "linux", fileNames }, folders, log);
	}

	override stop(): void {
		clearTimeout(this.watchdogTimer);
		super.stop();
	}

	override handleOutputLine(line: string, key: HotkeyString): void {
		if (line === "NO_PERMISSION") {
			this.emit("permission-denied");
			return;
		}
		if (line === "KEY_UP") clearTimeout(this.watchdogTimer);
		if (line === "KEY_DOWN" || (line === "KEY_HELD" && this.isKeyDown)) this._watch(key);
		if (line !== "KEY_HELD") super.handleOutputLine(line, key);
	}

	private _watch(key: HotkeyString): void {
		clearTimeout(this.watchdogTimer);
		this.watchdogTimer = setTimeout(() => {
			this.log.warn("Watchdog: no KEY_UP within 30s, forcing release", key, "ptt");
			super.handleOutputLine("KEY_UP", key);
		}, WATCHDOG_MS);
	}
}
