/*
 * Shows one row for each of four hotkey slots, followed by the dictation destination and the sound
 * switch. A chosen key is first checked against the other rules by `refuse`, then registered, and
 * only then stored through `onChosen`. The section gathers what the rows share: the current keys,
 * the refusals noted at application start, and `held`, a text of all keys that tells a row when
 * its last refusal may be out of date. Each row keeps its own latest answer, which takes
 * precedence over the refusal from the start.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { ActivationModeSelector } from "#renderer/hotkeys/ActivationModeSelector.tsx";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { HotkeyInput } from "#renderer/hotkeys/HotkeyInput.tsx";
import { Refusal } from "#renderer/hotkeys/Refusal.tsx";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { type HotkeySlot, useHotkeyRefusal } from "#renderer/hotkeys/useHotkeyRefusal.ts";
import { useHotkeyRegistration } from "#renderer/hotkeys/useHotkeyRegistration.ts";
import { LinuxPushToTalkSetup } from "#renderer/settings/machine/LinuxPushToTalkSetup.tsx";
import { SettingControl, SettingSwitch } from "#renderer/settings/rows/SettingRows.tsx";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import { useSettingsPage } from "#renderer/settings/settingsPageState.ts";
import { keep } from "#renderer/settings/sync.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import type { HotkeyString } from "#types/hotkeys.ts";
import { DEFAULT_CHAT_HOTKEY, DEFAULT_RECORD_HOTKEY } from "#utils/hotkeys/hotkeyDefaults.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { DEFAULT_CANCEL_HOTKEY } from "#utils/settings/resolveCancelHotkey.ts";
import { DictationDestinationPanel } from "./DictationDestinationPanel.tsx";

/** Where the search and links lead. */
const PLACES: Record<HotkeySlot, string> = {
	hotkey: "settings-hotkeys",
	cancelHotkey: "settings-cancel-hotkey",
	recordHotkey: "settings-record-hotkey",
	chatHotkey: "settings-chat-hotkey",
};

/** As the main process names them. */
const SLOTS = {
	hotkey: "dictation",
	cancelHotkey: "cancel",
	recordHotkey: "record",
	chatHotkey: "agent",
} as const;

/** The keys that work in every application. */
export function HotkeysSection() {
	const { t } = useTranslation();
	const { setHotkey } = useHotkey();
	const settings = useSettings();
	const { linuxPttAvailable } = useSettingsPage();
	const { keys, refuse } = useHotkeyRefusal();
	// One text for all slots, for example "F8,Escape,,F9" with the third one empty. It differs as
	// soon as any slot changes, and comparing it is enough to notice that.
	const held = Object.values(keys).join();
	const refusals = useRefusals();
	// The props that all four rows have in common. An empty slot gets no refusal from the start,
	// and in the message the raw key is replaced by its readable label.
	const shortcut = (slot: HotkeySlot) => ({
		slot,
		value: keys[slot],
		refuse,
		held,
		/** Another program may have had the key when the application started. */
		refusalAtStart:
			keys[slot] && refusals[SLOTS[slot]]?.replaceAll(keys[slot], formatHotkeyLabel(keys[slot])),
	});
	// Dictation and cancel go without `canClear`, so their rows offer no link to empty them.
	// Cancel also has no `register`: its setter is all that runs.
	return (
		<>
			<Shortcut
				{...shortcut("hotkey")}
				standard={useDefaultDictationKey()}
				register={bridge.updateHotkey}
				onChosen={setHotkey}
			>
				<SettingControl name="activationMode" text="settingsPage.general.hotkey.activationMode">
					{({ value, onChange }) => <ActivationModeSelector value={value} onChange={onChange} />}
				</SettingControl>
				{/* Stays in tap mode, too: a refusal leads back to it at once */}
				<LinuxPushToTalkSetup isAvailable={linuxPttAvailable} />
			</Shortcut>
			<Shortcut
				{...shortcut("cancelHotkey")}
				standard={DEFAULT_CANCEL_HOTKEY}
				onChosen={settings.setCancelKey}
			/>
			<Shortcut
				{...shortcut("recordHotkey")}
				standard={DEFAULT_RECORD_HOTKEY}
				register={bridge.registerRecordHotkey}
				onChosen={settings.setRecordKey}
				canClear
			/>
			<Shortcut
				{...shortcut("chatHotkey")}
				standard={DEFAULT_CHAT_HOTKEY}
				register={bridge.updateAgentHotkey}
				onChosen={(chosen) => keep("chatAgentKey", chosen)} // its setter would register it a second time
				canClear
			/>

			<DictationDestinationPanel />

			<SettingGroup id="settings-sound-effects" title={t("settingsPage.general.soundEffects.title")}>
				<SettingSwitch name="audioCuesEnabled" text="settingsPage.general.soundEffects.dictationSounds" />
			</SettingGroup>
		</>
	);
}

/**
 * Asked once, when the section appears. Until the answer is there the record is empty, so no row
 * shows a refusal.
 */
function useRefusals(): Awaited<ReturnType<typeof bridge.getHotkeyRefusals>> {
	const [refusals, setRefusals] = useState({});
	useEffect(() => {
		inBackground(logger, "Asking which hotkeys work", async () =>
			setRefusals(await bridge.getHotkeyRefusals()),
		);
	}, []);
	return refusals;
}

/** Depends on the desktop, which only the main process knows. */
function useDefaultDictationKey(): HotkeyString | null {
	// Stays null while the question is open, and also for an empty answer; the row then offers no
	// link to a default.
	const [hotkey, setHotkey] = useState<HotkeyString | null>(null);
	useEffect(() => {
		inBackground(logger, "Asking for the default hotkey", async () =>
			setHotkey((await bridge.getEffectiveDefaultHotkey()) || null),
		);
	}, []);
	return hotkey;
}

interface ShortcutProps {
	slot: HotkeySlot;
	/**
	 * Empty when the slot has no key.
	 */
	value: HotkeyString;
	/** Why the slot can't have a key. */
	refuse: (slot: HotkeySlot, hotkey: HotkeyString) => string | undefined;
	/** The keys of all slots. */
	held: string;
	/**
	 * Shown only until the row has an answer of its own.
	 */
	refusalAtStart: string | undefined;
	/** Null until it is known. */
	standard: HotkeyString | null;
	/** Takes the key at once; without it the setting's own way does. */
	register?: ((hotkey: HotkeyString) => Promise<{ success: boolean; message?: string }>) | undefined;
	/**
	 * Stores the key. After a clearing it is called with an empty text.
	 */
	onChosen: (hotkey: HotkeyString) => void;
	canClear?: boolean;
	children?: ReactNode;
}
/**
 * Both ways to change the key, choosing and clearing, register first and store afterwards, so a
 * key that was refused never replaces the one in the setting.
 */
function Shortcut(props: ShortcutProps) {
	const { slot, value, refuse, held, refusalAtStart, standard, register, onChosen, canClear, children } =
		props;
	const { t } = useTranslation();
	// Null means that nothing was tried here yet. A record with a null `refusal` means that the
	// last attempt has no complaint, which also hides the refusal from the start.
	const [answer, setAnswer] = useState<{ refusal: string | null; held: string } | null>(null);
	// Keeps the keys of the moment with the refusal. One noted under "F8,Escape,," is no longer
	// shown when `held` becomes "F9,Escape,,", and the one from the start doesn't come back
	// either.
	const setRefusal = (refusal: string | null) => setAnswer({ refusal, held });
	// Once another slot has changed, the cause may be gone.
	const refusal = answer ? answer.held === held && answer.refusal : refusalAtStart;
	// Without a `register` the answer is success at once, so the same path leads on to `onChosen`.
	const registerFn: NonNullable<typeof register> = register ?? (async () => ({ success: true }));
	const { registerHotkey, isRegistering } = useHotkeyRegistration({
		registerFn,
		onSuccess: onChosen,
		onError: setRefusal,
	});
	// Also clears the previous refusal when there is no reason against the new key, before the
	// registration has answered.
	const choose = (hotkey: HotkeyString) => {
		const reason = refuse(slot, hotkey);
		setRefusal(reason ?? null);
		if (!reason) void registerHotkey(hotkey);
	};
	// Registers an empty key directly, without `registerHotkey`. The setting is emptied only after
	// success; otherwise the old key stays and a general message is shown.
	const clear = async () => {
		setRefusal(null);
		const answer = await settle(registerFn(""));
		if (answer.success) onChosen("");
		else setRefusal(t("hooks.hotkeyRegistration.errors.failedToRegister"));
	};
	const place = useRef<HTMLDivElement>(null);
	// The value the effect saw last. It starts out equal to `value`, so the row doesn't take the
	// focus when it first appears, only after a real change.
	const shown = useRef(value);
	useEffect(() => {
		if (shown.current === value) return;
		shown.current = value;
		// What was pressed for it is gone: the keyboard goes on from here, not from the top.
		if (document.activeElement === document.body) place.current?.focus();
	}, [value]);
	// `as const` keeps the type to the four possible paths instead of any string, so the keys
	// built from it stay literal for `t`.
	const text = `settingsPage.general.${slot}` as const;
	return (
		<SettingGroup id={PLACES[slot]} title={t(`${text}.title`)} description={t(`${text}.description`)}>
			<div ref={place} tabIndex={-1} className="setting block! outline-none">
				<HotkeyInput
					purpose={t(`${text}.title`)}
					value={value || null}
					onChange={choose}
					isForDictation={slot === "hotkey"}
					disabled={isRegistering}
					validate={(hotkey) => refuse(slot, hotkey)}
				/>
				{refusal && <Refusal>{refusal}</Refusal>}
				<div className="cluster mt-2 gap-4 empty:hidden">
					{standard && value !== standard && (
						<LinkButton disabled={isRegistering} onClick={() => choose(standard)}>
							{t(`${text}.resetToDefault`, { hotkey: formatHotkeyLabel(standard) })}
						</LinkButton>
					)}
					{canClear && value && (
						<LinkButton disabled={isRegistering} onClick={() => void clear()}>
							{t("settingsPage.general.recordHotkey.clear")}
						</LinkButton>
					)}
				</div>
			</div>
			{children}
		</SettingGroup>
	);
}
