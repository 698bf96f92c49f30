import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { AudioDevice, DictationDestination, MicrophoneChoice } from "#types/settings.ts";
import type { Shell } from "#types/shell.ts";
import type { WindowManager } from "./windowManager.ts";

export interface TrayNeeds {
	shell: Pick<Shell, "app" | "tray">;
	windowManager: WindowManager;
	databaseManager: DatabaseManager;
	selectDictationNote(noteId: number | null): void;
	selectMicrophone(choice: MicrophoneChoice): void;
}

/** There is no icon yet. */
export class TrayManager {
	constructor(_needs: TrayNeeds) {}
	async createTray(): Promise<void> {}
	hasIcon(): boolean {
		return false;
	}
	updateTrayMenu(): void {}
	setAudioDevices(_devices: AudioDevice[]): void {}
	setPreferBuiltInMic(_isPreferred: boolean): void {}
	setSelectedMicDeviceId(_deviceId: string): void {}
	setDictationTargetNoteId(_noteId: number | null): void {}
	setDictationDestination(_destination: DictationDestination): void {}
}
