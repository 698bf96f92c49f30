import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import type { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowsContext } from "#helpers/windows/windowsContext.ts";
import type { Overlay } from "./overlay.ts";

/** Why none can start now. */
type DictationRefusal = "update" | "hotkey" | "overlay";
export type DictationCommands = ReturnType<typeof dictationCommands>;

/** Whoever starts or stops a dictation does it here: hotkeys, tray and menu alike. */
export const dictationCommands = (
	ctx: WindowsContext,
	{ showDictationPanel }: Pick<Overlay, "showDictationPanel">,
	hotkeys: Pick<HotkeyManager, "isInListeningMode">,
	recordings: Pick<RunningRecordings, "findConversation">,
) => {
	const { manager } = ctx;
	/** As far as known here. The overlay also ends dictations by itself and reports it. */
	let isDictating = false;

	const refusal = (): DictationRefusal | null => {
		if (ctx.isForceUpdateLocked()) return "update";
		if (hotkeys.isInListeningMode()) return "hotkey";
		return manager.mainWindow ? null : "overlay";
	};

	const setDictationActive = (active: boolean) => {
		isDictating = active === true;
	};

	/** The overlay records a call: no key for dictations ends that. */
	const isOnCall = () => recordings.findConversation()?.by === "overlay";

	return {
		isDictationActive: (): boolean => isDictating,
		setDictationActive,

		sendToggleDictation(): void {
			if (refusal()) return;
			if (isDictating) manager.pressedPlace?.press();
			showDictationPanel();
			sendEvent(manager.mainWindow?.page, "toggle-dictation");
			if (!isOnCall()) setDictationActive(!isDictating);
		},
		/** Counts as running once the overlay has confirmed it. Into a note of its own, or where dictations go. */
		sendStartDictation({ noteId = null }: { noteId?: number | null } = {}): DictationRefusal | null {
			const refused = refusal();
			if (refused) return refused;
			showDictationPanel();
			sendEvent(manager.mainWindow?.page, "start-dictation", noteId);
			return null;
		},
		sendStopDictation({ force = false }: { force?: boolean } = {}): void {
			if (!manager.mainWindow || (hotkeys.isInListeningMode() && !force)) return;
			manager.pressedPlace?.press();
			sendEvent(manager.mainWindow.page, "stop-dictation");
			if (!isOnCall()) setDictationActive(false);
		},
	};
};
