import type { HotkeySlot, HotkeyString } from "#types/hotkeys.ts";

/** "conflict": another program has the key. "modifier-only": this session can't hold modifiers alone. */
export type BindAnswer = true | false | "conflict" | "modifier-only";

/** A desktop that holds hotkeys itself, because programs can't or shouldn't take them there. Nothing here throws. */
export interface HotkeyBackend {
	readonly name: "GNOME" | "Hyprland" | "KDE";
	/** How the key is held, for the message after a change. */
	readonly means: string;
	/** False: its keys stay bound while a new hotkey is recorded. */
	readonly yieldsToCapture: boolean;
	serves(slot: HotkeySlot): boolean;
	/** Gives the slot another key. After a refusal its former one still works. */
	registerKeybinding(hotkey: HotkeyString, slot: HotkeySlot, onPress: () => void): Promise<BindAnswer>;
	unregisterKeybinding(slot: HotkeySlot): Promise<boolean>;
	/** Drops every binding, then the connection to the desktop. */
	close(): Promise<void>;
}
