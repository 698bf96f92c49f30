/*
 * Turns the events of the native key listeners into dictation and chat actions. On a Mac, each
 * kind of key has its own hold, and one shared press check decides whether the key means
 * dictation, chat or both. On Windows and Linux the listener program is started and stopped as
 * hotkey, mode and recording state change, and its key events go to the activation. Neither
 * function keeps a copy of the hotkey: they ask the hotkey manager or take it from the event.
 * While a new hotkey is recorded, presses must not start anything, so holds are let go and the
 * listener program rests.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { HotkeyManager } from "#helpers/hotkeys/hotkeyManager.ts";
import { KeyHold } from "#helpers/hotkeys/keyHold.ts";
import type { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import type { KeyListenerManager } from "#helpers/hotkeys/listeners/keyListenerManager.ts";
import type { DictationActivation, DictationControls } from "#helpers/windows/overlay/dictationControls.ts";
import { sendEvent, sendWhileTrue } from "#helpers/windows/sendEvent.ts";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { ActivationMode } from "#types/settings.ts";
import type { ShellPage } from "#types/shell.ts";
import { isGlobeLikeHotkey, isMouseButtonHotkey, needsNativeListener } from "#utils/hotkeys/hotkeyForms.ts";
import type { Log } from "#utils/lib/log.ts";

/**
 * Counted from the release that ended a hold. If that was at 1000 ms, a press at 1200 is ignored
 * and one at 1300 starts a new hold.
 */
const POST_STOP_COOLDOWN_MS = 300;
/** By then the windows have loaded and the first hotkey is settled. */
const STARTUP_DELAY_MS = 3000;

interface WiringNeeds {
	hotkeyManager: HotkeyManager;
	windows: Pick<HeldWindows, "mainWindow" | "controlPanelWindow">;
	controls: DictationControls;
	activation: DictationActivation;
	log?: Pick<Log, "debug" | "warn">;
}

/** One kind of key that the macOS listener reports with press and release. */
class ReportedKey {
	private readonly hold: KeyHold;
	/**
	 * Minus infinity makes the first press pass the pause check, as the difference is then
	 * infinite.
	 */
	private releasedAt = Number.NEGATIVE_INFINITY;

	constructor(
		private readonly controls: DictationControls,
		private readonly keepsPanel = false,
	) {
		this.hold = new KeyHold(controls);
	}
	/**
	 * The target is captured before either branch, ahead of any change that dictation makes to the
	 * screen. The pause applies to holding alone: in tap mode each press toggles at once.
	 */
	press(): void {
		this.controls.captureTargetPid();
		if (this.controls.getActivationMode() === "tap") this.controls.sendToggleDictation();
		else if (performance.now() - this.releasedAt >= POST_STOP_COOLDOWN_MS) this.hold.press();
	}
	release(options?: { force: boolean }): void {
		// Taken before the hold is let go, while it still says that it was active. A release that
		// ends no hold leaves the old time, so it cannot begin a new pause.
		if (this.hold.isActive) this.releasedAt = performance.now();
		this.hold.release({ ...options, keepsPanel: this.keepsPanel });
	}
}

/** The Globe key, right-hand modifiers alone and mouse buttons, for dictation and for the chat. */
export function wireMacKeys(
	needs: WiringNeeds & { globeKeyManager: GlobeKeyManager; checkAccessibility: () => void },
): void {
	const { hotkeyManager, globeKeyManager, windows, controls, activation } = needs;
	// The Globe key is the one whose release asks to keep the panel.
	const globe = new ReportedKey(controls, true);
	const rightModifier = new ReportedKey(controls);
	const mouseButton = new ReportedKey(controls);
	const releaseAll = (options?: { force: boolean }) => {
		for (const key of [globe, rightModifier, mouseButton]) key.release(options);
	};

	// Dictation and chat are checked independently, so a key set for both does both. Dictation
	// also needs the main window, the chat does not. An empty slot gives null, which equals no key
	// name.
	const press = (key: ReportedKey, isHotkey: (hotkey: HotkeyString | null) => boolean) => {
		if (hotkeyManager.isInListeningMode()) return;
		if (isHotkey(hotkeyManager.getCurrentHotkey()) && windows.mainWindow) key.press();
		if (isHotkey(hotkeyManager.getSlotHotkey("agent"))) hotkeyManager.press("agent");
	};
	globeKeyManager.on("globe-down", () => {
		// Sent before the press check, so the control panel hears of the key even while a hotkey
		// is recorded and press returns at once.
		sendEvent(windows.controlPanelWindow?.page, "globe-key-pressed");
		press(globe, isGlobeLikeHotkey);
	});
	globeKeyManager.on("globe-up", () => {
		sendEvent(windows.controlPanelWindow?.page, "globe-key-released");
		// Released without asking what the hotkey is now, unlike the modifiers and mouse buttons
		// below.
		globe.release();
		activation.handleMacPushModifierUp("fn");
	});
	globeKeyManager.on("right-modifier-down", (name) => press(rightModifier, (hotkey) => hotkey === name));
	globeKeyManager.on("right-modifier-up", (name) => {
		if (hotkeyManager.getCurrentHotkey() === name) rightModifier.release();
		// Passed on whether or not this key is the hotkey. The side is cut off first: RightOption
		// would become option.
		activation.handleMacPushModifierUp(name.replace("Right", "").toLowerCase());
	});
	globeKeyManager.on("mouse-button-down", (name) => press(mouseButton, (hotkey) => hotkey === name));
	globeKeyManager.on("mouse-button-up", (name) => {
		if (hotkeyManager.getCurrentHotkey() === name) mouseButton.release();
	});
	globeKeyManager.on("modifier-up", (name) => activation.handleMacPushModifierUp(name));

	/** The buttons that are hotkeys do nothing else, except while a hotkey is recorded. */
	const syncSuppressedMouseButtons = () => {
		// Both uses count, so a mouse button that only opens the chat is suppressed too. With a
		// mouse button for dictation and an ordinary key for the chat, the list holds just the
		// button. During recording it is empty, so that the button can be pressed as a candidate.
		const held = [hotkeyManager.getCurrentHotkey(), hotkeyManager.getSlotHotkey("agent")];
		const buttons = held.filter((hotkey) => hotkey !== null && isMouseButtonHotkey(hotkey));
		globeKeyManager.setSuppressedMouseButtons(hotkeyManager.isInListeningMode() ? [] : (buttons as string[]));
	};
	// Set before the listener starts, and once more when the hotkey has been loaded, since it may
	// not be known yet at this point.
	syncSuppressedMouseButtons();
	globeKeyManager.start();
	hotkeyManager.once("hotkey-loaded", syncSuppressedMouseButtons);
	hotkeyManager.on("listening-mode-changed", (isListening) => {
		// Presses are ignored from now on, but a hold that began earlier would go on during the
		// recording.
		if (isListening) releaseAll({ force: true });
		syncSuppressedMouseButtons();
	});
	hotkeyManager.on("hotkey-changed", () => {
		// The release handlers compare with the new hotkey, so the old key's release would no
		// longer match and its hold would stay. That is why holds end here.
		releaseAll();
		syncSuppressedMouseButtons();
	});
	setTimeout(needs.checkAccessibility, STARTUP_DELAY_MS).unref();
}

/** Windows and Linux: a listener program watches the dictation key while that key needs one. */
export function wireKeyListener(
	needs: WiringNeeds & {
		keyManager: KeyListenerManager;
		/** Goes back from holding the key to tapping it, for all windows. */
		tapAgain: () => void;
		/** The listener knows keys by their place. */
		byPlace: (hotkey: HotkeyString) => HotkeyString;
	},
): void {
	const { hotkeyManager, keyManager, windows, controls, activation, log = debugLogger } = needs;
	/** A key that nobody watches would do nothing. */
	const giveHoldingUp = () => controls.getActivationMode() === "push" && needs.tapAgain();

	// The one place that decides whether the listener runs. No hotkey, or one that needs no
	// listener in this mode, stops it. The mode is a parameter because a mode change brings the
	// new one with its event.
	const watch = (hotkey: HotkeyString | null, mode: ActivationMode) => {
		const isNeeded = needsNativeListener(hotkey, mode, hotkeyManager.isDictationHeldByDesktop());
		if (hotkey && isNeeded) keyManager.start(needs.byPlace(hotkey));
		else keyManager.stop();
	};
	const watchCurrent = () => watch(hotkeyManager.getCurrentHotkey(), controls.getActivationMode());

	// The listener serves both modes: holding starts push-to-talk, tapping toggles. Without a main
	// window the key does nothing.
	keyManager.on("key-down", () => {
		if (!windows.mainWindow) return;
		if (controls.getActivationMode() === "push") activation.startWindowsPushToTalk();
		else controls.sendToggleDictation();
	});
	keyManager.on("key-up", () => activation.handleWindowsPushKeyUp());
	let isDenied = false; // the program then ends with an error, which says nothing new
	// Errors are told again from here on, and the condition handed to sendWhileTrue below turns
	// false with the same flag.
	keyManager.on("ready", () => {
		isDenied = false;
		log.debug("Key listener ready", undefined, "ptt");
	});
	// Linux uses this event as well, despite its name. The reason lets the page tell a failed
	// listener from an absent one.
	const tellUnavailable = (reason: "error" | "binary_not_found", message: string) => {
		log.warn("Push-to-talk has no key listener", { reason, message }, "ptt");
		sendEvent(windows.mainWindow?.page, "windows-ptt-unavailable", { reason, message });
	};
	// An error leaves the mode as it is; an unavailable listener or a denied permission also gives
	// up holding.
	keyManager.on("error", (error) => {
		if (!isDenied) tellUnavailable("error", error.message);
	});
	keyManager.on("unavailable", () => {
		giveHoldingUp();
		tellUnavailable("binary_not_found", i18nMain.t("windows.pttUnavailable"));
	});
	keyManager.on("permission-denied", () => {
		// Set first, because the error that follows is silenced by it and the notices below depend
		// on it.
		isDenied = true;
		giveHoldingUp();
		log.warn("The key listener may not read the keyboard", undefined, "ptt");
		const { mainWindow, controlPanelWindow } = windows;
		const tell = (page?: ShellPage) => sendWhileTrue(page, "linux-ptt-permission-denied", () => isDenied);
		tell(controlPanelWindow?.page);
		// A control panel that does not exist counts as not focused, so the main window is told
		// then.
		if (!controlPanelWindow?.isFocused) tell(mainWindow?.page); // else it would be read twice
	});

	// If a hotkey is being recorded at that moment, nothing is lost: the end of the recording
	// starts the watch. The timer does not keep the process alive.
	setTimeout(() => {
		if (windows.mainWindow && !hotkeyManager.isInListeningMode()) watchCurrent();
	}, STARTUP_DELAY_MS).unref();
	hotkeyManager.on("activation-mode-changed", (mode) => {
		// A push begun under the old mode must not carry over into the new one.
		activation.resetWindowsPushState();
		watch(hotkeyManager.getCurrentHotkey(), mode);
	});
	hotkeyManager.on("hotkey-changed", (hotkey) => {
		if (!windows.mainWindow) return;
		activation.resetWindowsPushState();
		// Stopped before the new key is judged, so the old key is no longer watched whatever the
		// outcome.
		keyManager.stop();
		watch(hotkey, controls.getActivationMode());
	});
	hotkeyManager.on("listening-mode-changed", (isListening) => {
		// Otherwise the key pressed as a candidate could start dictation. Afterwards hotkey and
		// mode are read anew, as either may have changed.
		if (isListening) keyManager.stop();
		else watchCurrent();
	});
}
