import "./overlay.css";
import { useCallback, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { isOverlayWanted } from "#renderer/account/onboardingState.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { takeUpPresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { ensureAgentNameInDictionary } from "#renderer/dictation/agentName.ts";
import { shouldUseSpeakerDictation } from "#renderer/dictation/capture/speakerDictation.ts";
import { tell } from "#renderer/dictation/tell.ts";
import { useAudioRecording } from "#renderer/dictation/useAudioRecording.ts";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { BackgroundActionToastListener } from "#renderer/notices/BackgroundActionToastListener.tsx";
import { onSettingsReady } from "#renderer/settings/neighbours.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import { useNoteTitle } from "#renderer/windows/useNoteTitle.ts";
import { DictationCommandMenu } from "./DictationCommandMenu.tsx";
import { DictationPill } from "./DictationPill.tsx";
import { describeMic, resolveMicState } from "./micTip.ts";
import { useCancelKey } from "./useCancelKey.ts";
import { useOverlayToasts } from "./useOverlayToasts.tsx";
import { useOverlayWindow } from "./useOverlayWindow.ts";
import { useWindowDrag } from "./useWindowDrag.ts";

const AUTO_HIDE_MS = 500;
const LEFT_MS = 250;
/** The control panel goes on with a preset that was being installed, if it opens; else nobody would. */
const PANEL_MS = 30_000;

onSettingsReady("The agent's name in the dictionary", ensureAgentNameInDictionary);

/** The overlay's window: the one place where dictation is captured. */
export default function DictationOverlayApp({ hasLiveTranscript }: { hasLiveTranscript: boolean }) {
	const { i18n } = useTranslation();
	const settings = useSettingsStore();
	const { toast, dismiss, toastCount } = useToast();
	const [isMenuOpen, setIsMenuOpen] = useState(false);
	const closeMenu = useCallback(() => setIsMenuOpen(false), []);
	const dictation = useAudioRecording({ toast, dismiss }, { onToggle: closeMenu });
	const { isStarting, isRecording, isProcessing, cancelRecording, cancelProcessing } = dictation;
	const isBusy = isStarting || isRecording || isProcessing;
	const conversation = useRunningRecordings((all) => all.find(({ isConversation }) => isConversation));
	const { isDragging, startDrag } = useWindowDrag();
	const overlay = useOverlayWindow({ isMenuOpen, isBusy, isDragging, toastCount });
	const chosen = { destination: settings.dictationDestination, noteId: settings.dictationTargetNoteId };
	const isConversation = conversation !== undefined;
	const state = resolveMicState({ ...dictation, isConversation }, overlay.isHovered);
	const shown = state === "conversation" ? conversation : undefined;
	const target = shown
		? { destination: "note" as const, noteId: shown.noteId }
		: (dictation.target ?? chosen);
	const titleOfChosen = useNoteTitle(chosen.destination === "note" ? chosen.noteId : null);
	const titleOfTarget = useNoteTitle(target.destination === "note" ? target.noteId : null);
	const { hotkey } = useHotkey();
	useOverlayToasts(toast, dismiss);
	const isDiscardAsked = useCancelKey(dictation, cancelRecording);
	useAutoHide(settings.floatingIconAutoHide, isBusy || isConversation || toastCount > 0);
	useShown(toastCount); // a notice may have the only words of a dictation
	useShown(conversation?.id ?? 0); // whoever is recorded can see it
	useMenuEnd(isMenuOpen, closeMenu);
	useEffect(() => {
		const timer = setTimeout(takeUpPresetInstall, PANEL_MS);
		return () => clearTimeout(timer);
	}, []);

	useEffect(() => {
		const press = ({ key, shiftKey }: KeyboardEvent) => {
			if (key !== "Escape") return;
			if (isMenuOpen) closeMenu();
			else if (!isBusy) tell("The overlay stays", bridge.hideWindow());
			else if (shiftKey) cancelProcessing();
		};
		// A press on a toast lands outside; the controls close the menu themselves.
		const pressOutside = (event: PointerEvent) => {
			if (event.target instanceof Element && !event.target.closest(".dictation-overlay")) closeMenu();
		};
		window.addEventListener("keydown", press);
		window.addEventListener("pointerdown", pressOutside);
		return () => {
			window.removeEventListener("keydown", press);
			window.removeEventListener("pointerdown", pressOutside);
		};
	}, [isMenuOpen, isBusy, closeMenu, cancelProcessing]);

	const micTip = describeMic({
		state,
		destination: target.destination,
		noteTitle: titleOfTarget,
		hasSpeakerLabels: !shown && shouldUseSpeakerDictation(settings),
		activationMode: settings.activationMode,
		hotkeyLabel: formatHotkeyLabel(hotkey),
	});
	return (
		<div className="dictation-overlay" data-anchor={settings.panelStartPosition} lang={i18n.language}>
			<BackgroundActionToastListener />
			<DictationPill
				ref={overlay.content}
				anchor={settings.panelStartPosition}
				size={settings.overlaySize}
				state={state}
				micTip={micTip}
				isRecording={isRecording}
				isExpanded={overlay.isHovered || isDragging}
				isDragging={isDragging}
				isDiscardAsked={isDiscardAsked}
				hasLiveTranscript={hasLiveTranscript}
				menu={
					isMenuOpen && (
						<DictationCommandMenu
							noteTitle={titleOfChosen}
							isListening={state === "recording"}
							onToggleListening={dictation.toggleListening}
							onStopRecording={
								shown && (() => tell("The recording goes on", bridge.stopRunningRecording(shown.id)))
							}
							onClose={closeMenu}
						/>
					)
				}
				actions={dictation}
				onOpenMenu={() => setIsMenuOpen(true)}
				onCloseMenu={closeMenu}
				onOpenLiveTranscript={() =>
					tell("The live transcript could not be opened", bridge.liveCallOpenInChat())
				}
				onDragStart={startDrag}
				onFocusChange={overlay.setHasFocus}
			/>
		</div>
	);
}

/** A click into another window isn't heard here, but takes the keyboard. The overlay may lose it for a moment by itself. */
function useMenuEnd(isMenuOpen: boolean, closeMenu: () => void): void {
	useEffect(() => {
		if (!isMenuOpen) return;
		let timer: ReturnType<typeof setTimeout> | undefined;
		const leave = () => {
			clearTimeout(timer);
			timer = setTimeout(() => !document.hasFocus() && closeMenu(), LEFT_MS);
		};
		window.addEventListener("blur", leave);
		return () => {
			window.removeEventListener("blur", leave);
			clearTimeout(timer);
		};
	}, [isMenuOpen, closeMenu]);
}

/** An overlay that hides itself waits until there is nothing to see. */
function useAutoHide(isOn: boolean, isNeeded: boolean): void {
	const wasOn = useRef(isOn);
	useEffect(() => {
		if (wasOn.current && !isOn) tell("The overlay stays hidden", bridge.showDictationPanel());
		wasOn.current = isOn;
		if (!isOn || isNeeded) return;
		const hide = () => tell("The overlay stays", bridge.hideWindow());
		const timer = setTimeout(hide, AUTO_HIDE_MS);
		return () => clearTimeout(timer);
	}, [isOn, isNeeded]);
}

/** What begins when the overlay has long been hidden brings it back. */
function useShown(count: number): void {
	const before = useRef(0);
	useEffect(() => {
		if (count > before.current && isOverlayWanted())
			tell("The overlay stays hidden", bridge.showDictationPanel());
		before.current = count;
	}, [count]);
}
