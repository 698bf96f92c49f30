import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { Overlay } from "./overlay.ts";

export type DictationCommands = ReturnType<typeof dictationCommands>;

/** Whoever starts or stops a dictation does it here: hotkeys, tray and menu alike. */
export const dictationCommands = (
	ctx: WindowsContext,
	{ showDictationPanel }: Pick<Overlay, "showDictationPanel">,
	hotkeys: Pick<HotkeyManager, "isInListeningMode">,
) => {
	const { manager } = ctx;
	/** As far as known here. The overlay also ends dictations by itself and reports it. */
	let isDictating = false;

	const tellDetection = (isRecording: boolean) =>
		manager.meetingDetectionEngine?.setUserRecording(isRecording);
	const isRefused = () => !manager.mainWindow || hotkeys.isInListeningMode() || ctx.isForceUpdateLocked();

	const setDictationActive = (active: boolean) => {
		isDictating = active === true;
		tellDetection(isDictating);
	};

	return {
		isDictationActive: (): boolean => isDictating,
		setDictationActive,

		sendToggleDictation(): void {
			if (isRefused()) return;
			showDictationPanel();
			sendEvent(manager.mainWindow?.page, "toggle-dictation");
			setDictationActive(!isDictating);
		},
		/** Counts as running once the overlay has confirmed it. */
		sendStartDictation(): void {
			if (isRefused()) return;
			showDictationPanel();
			sendEvent(manager.mainWindow?.page, "start-dictation");
			tellDetection(true);
		},
		sendStopDictation({ force = false }: { force?: boolean } = {}): void {
			if (!manager.mainWindow || (hotkeys.isInListeningMode() && !force)) return;
			sendEvent(manager.mainWindow.page, "stop-dictation");
			setDictationActive(false);
		},
	};
};
