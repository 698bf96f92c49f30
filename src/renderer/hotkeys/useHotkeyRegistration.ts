/*
 * Gives a component a hotkey registration of its own and returns its state. `registerHotkey`
 * passes the caller's options along with each hotkey and falls back on `bridge.updateHotkey` when
 * they name no `registerFn`.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { createHotkeyRegistration, type UseHotkeyRegistrationOptions } from "./hotkeyRegistration.ts";

/** One for each hotkey on a screen. */
export function useHotkeyRegistration(options: UseHotkeyRegistrationOptions = {}) {
	const { t } = useTranslation();
	// Made in the initializer, so later renders keep the same store.
	const [store] = useState(() => createHotkeyRegistration(t, getCachedPlatform()));
	const registration = useStore(store);
	const registerFn = options.registerFn ?? bridge.updateHotkey;
	return {
		...registration,
		registerHotkey: (hotkey: HotkeyString) => registration.registerHotkey(hotkey, { ...options, registerFn }),
	};
}
