import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DictationActivation, DictationControls } from "#helpers/windows/overlay/dictationControls.ts";
import { getMacRequiredModifiers, isGlobeLikeHotkey } from "#utils/hotkeys/hotkeyForms.ts";
import type { Log } from "#utils/lib/log.ts";
import type { HotkeyManager } from "./hotkeyManager.ts";
import { KeyHold } from "./keyHold.ts";

/** A second press sooner than this is a bounce of the key. */
export const DEBOUNCE_MS = 150;
/** A release that macOS never reported must not record for ever. */
const MAX_PUSH_DURATION_MS = 300_000;

interface ActivationNeeds {
	controls: DictationControls;
	hotkeys: Pick<HotkeyManager, "isInListeningMode" | "getCurrentHotkey" | "on">;
	platform?: string;
	log?: Pick<Log, "warn">;
	/** Milliseconds that no change of the clock touches. */
	now?: () => number;
}

/** Turns presses and releases of the dictation hotkey into dictations: a tap toggles, a hold records while it lasts. */
export function createDictationActivation(needs: ActivationNeeds): DictationActivation {
	const { controls, hotkeys, platform = process.platform, log = debugLogger } = needs;
	const now = needs.now ?? (() => performance.now());
	const listenerHold = new KeyHold(controls);
	const combination = new KeyHold(controls);
	let required = new Set<string>();
	let limit: NodeJS.Timeout | undefined;

	const endCombination = (options?: { force: boolean }) => {
		clearTimeout(limit);
		combination.release(options);
	};
	const forceStopMacCompoundPush = (reason = "manual") => {
		if (!combination.isActive) return;
		log.warn("Held hotkey stopped", { reason }, "ptt");
		endCombination();
		controls.hideDictationPanel();
	};
	const startMacCompoundPushToTalk = (hotkey: string) => {
		if (combination.isActive) return;
		required = getMacRequiredModifiers(hotkey);
		if (required.size === 0) return; // its release could never be seen
		controls.captureTargetPid();
		combination.press();
		limit = setTimeout(() => forceStopMacCompoundPush("timeout"), MAX_PUSH_DURATION_MS);
	};
	// From here on the keys belong to the window that records a hotkey, and no release will come.
	hotkeys.on("listening-mode-changed", (isListening) => {
		if (!isListening) return;
		listenerHold.release({ force: true });
		endCombination({ force: true });
	});

	return {
		createHotkeyCallback: () => {
			let acceptedAt = Number.NEGATIVE_INFINITY;
			return () => {
				if (hotkeys.isInListeningMode()) return;
				if (controls.getActivationMode() === "push") {
					const hotkey = hotkeys.getCurrentHotkey();
					if (platform !== "darwin") return; // the listener program hears press and release
					if (hotkey?.includes("+") && !isGlobeLikeHotkey(hotkey)) return startMacCompoundPushToTalk(hotkey);
				}
				if (now() - acceptedAt < DEBOUNCE_MS) return;
				acceptedAt = now();
				controls.captureTargetPid();
				controls.sendToggleDictation();
			};
		},
		startMacCompoundPushToTalk,
		handleMacPushModifierUp: (modifier) => {
			if (combination.isActive && required.has(modifier)) endCombination();
		},
		forceStopMacCompoundPush,
		startWindowsPushToTalk: () => listenerHold.press(),
		handleWindowsPushKeyUp: () => listenerHold.release(),
		resetWindowsPushState: () => listenerHold.release(),
	};
}
