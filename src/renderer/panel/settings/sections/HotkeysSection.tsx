/*
 * Lets the user set the keys that work in every application, then where dictation goes and whether
 * it makes sounds. For each slot in SHORTCUTS a Shortcut takes a key through the same steps:
 * refuse looks for a reason against it, the main process registers it where the slot has a
 * register method, and onChosen stores it last. A key that fails on the way is therefore not
 * stored. Refusals from the application's start are shown until the user tries something here or
 * the key changes.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { AppBridge } from "#bridge/appBridge.ts";
import { HOTKEY_SLOTS, HOTKEYS, isAction, type OfferedSlot } from "#config/hotkeys.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { ActivationModeSelector } from "#renderer/hotkeys/ActivationModeSelector.tsx";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { HotkeyInput } from "#renderer/hotkeys/HotkeyInput.tsx";
import { LinuxPushToTalkSetup } from "#renderer/hotkeys/LinuxPushToTalkSetup.tsx";
import { Refusal } from "#renderer/hotkeys/Refusal.tsx";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { useHotkeyRefusal } from "#renderer/hotkeys/useHotkeyRefusal.ts";
import { useHotkeyRegistration } from "#renderer/hotkeys/useHotkeyRegistration.ts";
import { SettingControl, SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { keep } from "#renderer/settings/sync.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { SettingGroup } from "#renderer/ui/Rows.tsx";
import type { HotkeyString } from "#types/hotkeys.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { DictationDestinationPanel } from "./DictationDestinationPanel.tsx";

/** From top to bottom: where the search and links lead, and who takes the key at once. Else only its setting does. */
const SHORTCUTS = {
	dictation: { place: "settings-hotkeys", register: "updateHotkey" },
	cancel: { place: "settings-cancel-hotkey", register: null },
	record: { place: "settings-record-hotkey", register: "registerRecordHotkey" },
	agent: { place: "settings-chat-hotkey", register: "updateAgentHotkey" },
} as const satisfies Record<OfferedSlot, { place: string; register: keyof AppBridge | null }>;

/** The keys that work in every application. */
export function HotkeysSection() {
	const { t } = useTranslation();
	const { setHotkey } = useHotkey();
	const { linuxPttAvailable } = useSettingsPage();
	const { keyOf, refuse } = useHotkeyRefusal();
	// Two questions go to the main process once, here and below. Until they are answered there is
	// no refusal and no standard key for dictation.
	const refusals = useRefusals();
	const dictationStandard = useDefaultDictationKey();
	// Gathers the props that the slots have in common. The standard key and the way to store a
	// choice differ, so they are added where the slot is rendered.
	const shortcut = (slot: OfferedSlot) => {
		const value = keyOf(slot);
		// A refusal names the key in its stored spelling, and this label replaces it with the
		// readable one. An empty value has to stop before that, since replaceAll with an empty
		// string would put the label between all the letters.
		const label = formatHotkeyLabel(value);
		// One string for the keys of all slots, so two states can be compared with ===. An array
		// would be a new one at each render and never equal.
		return {
			slot,
			value,
			refuse,
			held: HOTKEY_SLOTS.map(keyOf).join(),
			/** Another program may have had the key when the application started. */
			refusalAtStart: value && refusals[slot]?.replaceAll(value, label),
		};
	};
	// The keys of SHORTCUTS give the order on the page. Dictation has a branch of its own because
	// it also holds the activation mode and the help for Linux.
	return (
		<>
			{(Object.keys(SHORTCUTS) as OfferedSlot[]).map((slot) =>
				slot === "dictation" ? (
					<Shortcut key={slot} {...shortcut(slot)} standard={dictationStandard} onChosen={setHotkey}>
						<SettingControl name="activationMode" text="settingsPage.general.hotkey.activationMode">
							{({ value, onChange }) => <ActivationModeSelector value={value} onChange={onChange} />}
						</SettingControl>
						{/* Stays in tap mode, too: a refusal leads back to it at once */}
						<LinuxPushToTalkSetup isAvailable={linuxPttAvailable} />
					</Shortcut>
				) : (
					<Shortcut
						key={slot}
						{...shortcut(slot)}
						standard={HOTKEYS[slot].standard}
						onChosen={(chosen) => keep(HOTKEYS[slot].setting, chosen)} // the chat's setter would register it again
					/>
				),
			)}

			<DictationDestinationPanel />

			<SettingGroup id="settings-sound-effects" title={t("settingsPage.general.soundEffects.title")}>
				<SettingSwitch name="audioCuesEnabled" text="settingsPage.general.soundEffects.dictationSounds" />
			</SettingGroup>
		</>
	);
}

function useRefusals(): Awaited<ReturnType<typeof bridge.getHotkeyRefusals>> {
	// Empty until the answer comes, so looking up a slot gives undefined and no message.
	const [refusals, setRefusals] = useState({});
	useEffect(() => {
		// Asked once on mount: the answer describes the start of the application, and later
		// attempts are answered within Shortcut.
		inBackground(logger, "Asking which hotkeys work", async () =>
			setRefusals(await bridge.getHotkeyRefusals()),
		);
	}, []);
	return refusals;
}

/** Depends on the desktop, which only the main process knows. */
function useDefaultDictationKey(): HotkeyString | null {
	// An empty answer is turned into null too, so the link that resets the key isn't offered
	// without a key to reset to.
	const [hotkey, setHotkey] = useState<HotkeyString | null>(null);
	useEffect(() => {
		inBackground(logger, "Asking for the default hotkey", async () =>
			setHotkey((await bridge.getEffectiveDefaultHotkey()) || null),
		);
	}, []);
	return hotkey;
}

interface ShortcutProps {
	slot: OfferedSlot;
	/**
	 * Empty when the slot has no key.
	 */
	value: HotkeyString;
	/** Why the slot can't have a key. */
	refuse: (slot: OfferedSlot, hotkey: HotkeyString) => string | undefined;
	/** The keys of all slots. */
	held: string;
	/**
	 * Shown only as long as nothing has been tried in this slot since the page was opened.
	 */
	refusalAtStart: string | undefined;
	/** Null until it is known. */
	standard: HotkeyString | null;
	/**
	 * Called after a key was accepted, or with an empty string after it was cleared.
	 */
	onChosen: (hotkey: HotkeyString) => void;
	children?: ReactNode;
}
/**
 * One slot with its input, its message and its links. The component doesn't hold the key itself:
 * value comes from the settings, and a choice shows once onChosen has stored it.
 */
function Shortcut(props: ShortcutProps) {
	const { slot, value, refuse, held, refusalAtStart, standard, onChosen, children } = props;
	const { place: id, register } = SHORTCUTS[slot];
	const { t } = useTranslation();
	// Null means that nothing was tried here yet, and the refusal from the start counts. After a
	// try its own result counts, but only while held is unchanged: if key A was refused because
	// another slot had it, the message goes when that slot gets key B. The refusal from the start
	// doesn't come back.
	const [answer, setAnswer] = useState<{ refusal: string | null; held: string } | null>(null);
	// Keeps the keys as they were when the answer came, which is what makes it possible to see
	// later that it is out of date.
	const setRefusal = (refusal: string | null) => setAnswer({ refusal, held });
	// Once another slot has changed, the cause may be gone.
	const refusal = answer ? answer.held === held && answer.refusal : refusalAtStart;
	// A slot without a method gets one that agrees at once, so its key takes the same path and is
	// simply stored.
	const registerFn = register ? bridge[register] : async () => ({ success: true });
	// The hook tries the key with registerFn and passes the result on: a success is stored, an
	// error becomes the refusal.
	const { registerHotkey, isRegistering } = useHotkeyRegistration({
		registerFn,
		onSuccess: onChosen,
		onError: setRefusal,
	});
	const choose = (hotkey: HotkeyString) => {
		const reason = refuse(slot, hotkey);
		// Also wipes the message of an earlier try when there is no reason now.
		setRefusal(reason ?? null);
		// A key with a reason against it never reaches the main process, so the present one goes
		// on working.
		if (!reason) void registerHotkey(hotkey);
	};
	const clear = async () => {
		setRefusal(null);
		// The empty string stands for no key. It goes past refuse, as there is no key that could
		// be in conflict.
		const answer = await settle(registerFn(""));
		// Stored only after success. Otherwise the settings would show no key while the old one
		// might still be registered.
		if (answer.success) onChosen("");
		else setRefusal(t("hooks.hotkeyRegistration.errors.failedToRegister"));
	};
	// The reset link compares labels for the same reason: a standard key in another spelling isn't
	// offered again.
	const label = value && formatHotkeyLabel(value); // the same key has several spellings
	const place = useRef<HTMLDivElement>(null);
	// The value that the effect last saw. A ref, since changing it needs no new render.
	const shown = useRef(value);
	useEffect(() => {
		// Equal on the first run, so opening the page doesn't pull the focus to a shortcut.
		if (shown.current === value) return;
		shown.current = value;
		// What was pressed for it is gone: the keyboard goes on from here, not from the top.
		if (document.activeElement === document.body) place.current?.focus();
	}, [value]);
	// Slots take their texts from HOTKEYS, so a new slot needs an entry there and the translations
	// under this key.
	const text = `settingsPage.general.${HOTKEYS[slot].text}` as const;
	// The inner element has tabIndex -1 so that the effect above can focus it without making it a
	// stop for the Tab key. The reset link needs a known standard that differs from the present
	// key, the clear link a key to clear in a slot that isAction accepts. Both are disabled while
	// a key is being registered, so two attempts don't overlap.
	return (
		<SettingGroup id={id} title={t(`${text}.title`)} description={t(`${text}.description`)}>
			<div ref={place} tabIndex={-1} className="setting block! outline-none">
				<HotkeyInput
					purpose={t(`${text}.title`)}
					value={value || null}
					onChange={choose}
					isForDictation={slot === "dictation"}
					disabled={isRegistering}
					validate={(hotkey) => refuse(slot, hotkey)}
				/>
				{refusal && <Refusal>{refusal}</Refusal>}
				<div className="cluster mt-2 gap-4 empty:hidden">
					{standard && label !== formatHotkeyLabel(standard) && (
						<LinkButton disabled={isRegistering} onClick={() => choose(standard)}>
							{t(`${text}.resetToDefault`, { hotkey: formatHotkeyLabel(standard) })}
						</LinkButton>
					)}
					{isAction(slot) && value && (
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
