import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";

/** Goes back to tapping where keys can't be held. False once the listener was refused access to the keyboard. */
export function useHoldToTalk(): boolean {
	const { isUsingNativeShortcut, supportsPushToTalk } = usePlatformCapabilities().capabilities.hotkeys;
	const isImpossible = isUsingNativeShortcut && !supportsPushToTalk;
	const isHolding = useSettingsStore((state) => state.activationMode === "push");
	useEffect(() => {
		if (isImpossible && isHolding) getSettings().setActivationMode("tap");
	}, [isImpossible, isHolding]);

	const [isAvailable, setIsAvailable] = useState(true);
	useEffect(() => bridge.onLinuxPttPermissionDenied(() => setIsAvailable(false)), []);
	return isAvailable;
}
