import type { TFunction } from "i18next";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { HotkeyString } from "#types/hotkeys.ts";
import type { Platform } from "#types/platform.ts";
import { getHotkeyErrorMessage } from "#utils/hotkeys/hotkeyErrors.ts";
import { formatHotkeyLabelForPlatform } from "#utils/hotkeys/hotkeyLabels.ts";
import { validateHotkey } from "#utils/hotkeys/hotkeyValidator.ts";

export interface UseHotkeyRegistrationOptions {
	onSuccess?: (hotkey: HotkeyString) => void;
	/** After every failure, with what the user is told. */
	onError?: (message: string, hotkey: HotkeyString) => void;
	showSuccessToast?: boolean;
	showErrorToast?: boolean;
	/** Without it no notice is shown. */
	showAlert?: (notice: { title: string; description: string }) => void;
	/** How the main process is asked; by default for the dictation key. */
	registerFn?: (hotkey: HotkeyString) => Promise<{ success: boolean; message?: string }>;
}
export interface HotkeyRegistration {
	/** True when the hotkey is now in use. */
	registerHotkey(hotkey: HotkeyString, options: UseHotkeyRegistrationOptions): Promise<boolean>;
	isRegistering: boolean;
	lastError: string | null;
	clearError(): void;
}

const TEXTS = "hooks.hotkeyRegistration";

/** One slot's way from a chosen key to a registered one. A second choice is dropped while the first is on its way. */
export const createHotkeyRegistration = (t: TFunction, platform: Platform): StoreApi<HotkeyRegistration> =>
	createStore((set, get) => ({
		isRegistering: false,
		lastError: null,
		clearError: () => set({ lastError: null }),
		registerHotkey: async (hotkey, options) => {
			const { showSuccessToast = true, showErrorToast = true, showAlert, registerFn } = options;
			const fail = (title: "invalidHotkey" | "notRegistered" | "error", message: string) => {
				set({ lastError: message });
				if (showErrorToast) showAlert?.({ title: t(`${TEXTS}.titles.${title}`), description: message });
				options.onError?.(message, hotkey);
				return false;
			};
			if (get().isRegistering) return false;
			if (!hotkey.trim()) return fail("invalidHotkey", t(`${TEXTS}.errors.enterValidHotkey`));
			const result = validateHotkey(hotkey, platform);
			if (!result.valid)
				return fail("invalidHotkey", getHotkeyErrorMessage(result.errorCode, t, hotkey, platform));
			if (!registerFn) {
				options.onSuccess?.(hotkey); // a page outside the application
				return true;
			}
			set({ isRegistering: true, lastError: null });
			try {
				const answer = await registerFn(hotkey);
				if (!answer?.success)
					return fail("notRegistered", answer?.message || t(`${TEXTS}.errors.couldNotRegister`));
				const label = formatHotkeyLabelForPlatform(hotkey, platform);
				const description = t(`${TEXTS}.messages.nowUsing`, { hotkey: label });
				if (showSuccessToast) showAlert?.({ title: t(`${TEXTS}.titles.saved`), description });
				options.onSuccess?.(hotkey);
				return true;
			} catch (error) {
				return fail("error", error instanceof Error ? error.message : t(`${TEXTS}.errors.failedToRegister`));
			} finally {
				set({ isRegistering: false });
			}
		},
	}));
