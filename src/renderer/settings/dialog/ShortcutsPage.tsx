/*
 * Lets the user set the global shortcuts for dictation, cancelling, recording and chat. The page
 * gathers the four current keys and gives each slot its own key, those of the others to check
 * against, a standard key and a way to store the result. The slot component first has a new key
 * registered and stores it only when that succeeds; a refusal appears under the input and the
 * stored key stays as it was.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { getCachedPlatform } from "#hooks/app/platform.ts";
import { useHotkey } from "#hooks/hotkeys/useHotkey.ts";
import { useHotkeyRegistration } from "#hooks/hotkeys/useHotkeyRegistration.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { ActivationModeSelector } from "#renderer/hotkeys/ActivationModeSelector.tsx";
import { formatHotkeyLabel, getDefaultHotkey } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { HotkeyInput } from "#renderer/hotkeys/HotkeyInput.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { LinkButton } from "#renderer/ui/Button.tsx";
import { Panel, SectionHead, SettingRow } from "#renderer/ui/Rows.tsx";
import type { HotkeyString } from "#types/hotkeys.ts";
import { DEFAULT_CHAT_HOTKEY, DEFAULT_RECORD_HOTKEY } from "#utils/hotkeys/hotkeyDefaults.ts";
import { type SlotTitle, validateHotkeyForSlot } from "#utils/hotkeys/hotkeyErrors.ts";
import { DEFAULT_CANCEL_HOTKEY } from "#utils/settings/resolveCancelHotkey.ts";

/**
 * Keyed by the translation key of a slot's title, so that the check can name the slot a key
 * clashes with.
 */
type OtherKeys = Partial<Record<SlotTitle, HotkeyString>>;
type Slot = "hotkey" | "cancelHotkey" | "recordHotkey" | "chatHotkey";

/** The keys that work in every application. */
export function ShortcutsPage() {
	const { t } = useTranslation();
	const { hotkey, setHotkey } = useHotkey();
	const {
		activationMode,
		setActivationMode,
		cancelKey,
		setCancelKey,
		recordKey,
		setRecordKey,
		chatAgentKey,
		setChatAgentKey,
	} = useSettingsStore();
	// The one list of keys in use. Being a Record over Slot, it makes the compiler ask for an
	// entry when a slot is added, and the clash check then covers it.
	const keys: Record<Slot, HotkeyString> = {
		hotkey,
		cancelHotkey: cancelKey,
		recordHotkey: recordKey,
		chatHotkey: chatAgentKey,
	};
	// Leaves out the slot itself, or its own current key would count as taken. For "cancelHotkey"
	// three entries remain, the first being "settingsPage.general.hotkey.title" with the dictation
	// key. A cleared slot stays in with an empty string.
	const others = (own: Slot): OtherKeys =>
		Object.fromEntries(
			(Object.keys(keys) as Slot[])
				.filter((slot) => slot !== own)
				.map((slot) => [`settingsPage.general.${slot}.title`, keys[slot]]),
		);
	return (
		<>
			<Shortcut
				slot="hotkey"
				value={hotkey}
				others={others("hotkey")}
				standard={getDefaultHotkey()}
				register={bridge.updateHotkey}
				onChosen={setHotkey}
			>
				<SettingRow label={t("settingsPage.general.hotkey.activationMode")}>
					<ActivationModeSelector value={activationMode} onChange={setActivationMode} />
				</SettingRow>
			</Shortcut>
			<Shortcut
				slot="cancelHotkey"
				value={cancelKey}
				others={others("cancelHotkey")}
				standard={DEFAULT_CANCEL_HOTKEY}
				onChosen={setCancelKey}
			/>
			<Shortcut
				slot="recordHotkey"
				value={recordKey}
				others={others("recordHotkey")}
				standard={DEFAULT_RECORD_HOTKEY}
				register={bridge.registerRecordHotkey}
				onChosen={setRecordKey}
				canClear
			/>
			<Shortcut
				slot="chatHotkey"
				value={chatAgentKey}
				others={others("chatHotkey")}
				standard={DEFAULT_CHAT_HOTKEY}
				register={bridge.updateAgentHotkey}
				onChosen={setChatAgentKey}
				canClear
			/>
		</>
	);
}

interface ShortcutProps {
	slot: Slot;
	value: HotkeyString;
	/** Names and keys of the other slots. */
	others: OtherKeys;
	/**
	 * Offered as the reset whenever the current value differs from it.
	 */
	standard: HotkeyString;
	/** Takes the key at once; without it the setting's own way does. */
	register?: ((hotkey: HotkeyString) => Promise<{ success: boolean; message?: string }>) | undefined;
	onChosen: (hotkey: HotkeyString) => void;
	canClear?: boolean;
	children?: React.ReactNode;
}
function Shortcut(props: ShortcutProps) {
	const { slot, value, others, standard, register, onChosen, canClear, children } = props;
	const { t } = useTranslation();
	const [refusal, setRefusal] = useState<string | null>(null);
	// A slot without a register function, here the cancel key, gets one that accepts everything.
	// Choosing and clearing can then take the same path for all slots, and storing the key is left
	// to onChosen.
	const registerFn: NonNullable<typeof register> = register ?? (async () => ({ success: true }));
	const { registerHotkey } = useHotkeyRegistration({ registerFn, onSuccess: onChosen, onError: setRefusal });
	const choose = (hotkey: HotkeyString) => {
		// Takes away the message of the last attempt, so that it doesn't stand beside a key it
		// wasn't about. The outcome of this attempt comes through the hook's callbacks.
		setRefusal(null);
		void registerHotkey(hotkey);
	};
	// An empty string means no key. It goes to registerFn directly, not through the hook used for
	// choosing, and the stored key is emptied only after that was accepted, so a refused clearing
	// leaves the old key on show.
	const clear = async () => {
		setRefusal(null);
		const { success, message } = await registerFn("");
		if (success) onChosen("");
		else setRefusal(message ?? null);
	};
	// The const assertion keeps the literal type, so the translation keys built from it can still
	// be checked by the compiler.
	const text = `settingsPage.general.${slot}` as const;
	return (
		<>
			<SectionHead title={t(`${text}.title`)} description={t(`${text}.description`)} />
			<Panel>
				<div className="setting block!">
					<HotkeyInput
						value={value || null}
						onChange={choose}
						isForDictation={slot === "hotkey"}
						validate={(hotkey) => validateHotkeyForSlot(hotkey, others, t, getCachedPlatform())}
					/>
					{refusal && (
						<p className="refusal" role="alert">
							{refusal}
						</p>
					)}
					<div className="cluster mt-2 gap-4 empty:hidden">
						{value !== standard && (
							<LinkButton onClick={() => choose(standard)}>
								{t(`${text}.resetToDefault`, { hotkey: formatHotkeyLabel(standard) })}
							</LinkButton>
						)}
						{canClear && value && (
							<LinkButton onClick={() => void clear()}>
								{t("settingsPage.general.recordHotkey.clear")}
							</LinkButton>
						)}
					</div>
				</div>
				{children}
			</Panel>
		</>
	);
}
