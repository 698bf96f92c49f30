/*
 * Asks the main process whether the computer's sound can be recorded and keeps the last answer in
 * state. The check runs on mount, on macOS again whenever the window gets the focus, and callers
 * can start it themselves. A request builds on the answer already known and replaces it with the
 * new one.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import type { SystemAudioAccessResult } from "#types/platform.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/**
 * Handed out while access is still null. It isn't the initial state, because request must be able
 * to tell "no answer yet" from a real one.
 */
const NOT_ASKED_YET: SystemAudioAccessResult = {
	granted: false,
	status: "unknown",
	mode: "unsupported",
	strategy: "unsupported",
};
/** Where asking the main process brings up a question of the system. */
export const canManageSystemAudioInApp = ({
	mode,
	supportsOnboardingGrant,
}: SystemAudioAccessResult): boolean =>
	mode === "native" || (mode === "portal" && supportsOnboardingGrant === true);

export type SystemAudioPermission = ReturnType<typeof useSystemAudioPermission>;

/** Whether what this computer plays can be recorded, and the way to allow it. */
export function useSystemAudioPermission() {
	const isMacOS = getCachedPlatform() === "darwin";
	const [access, setAccess] = useState<SystemAudioAccessResult | null>(null);
	const [isChecking, setIsChecking] = useState(false);
	// A ref, not state: it changes at once, so a second call before the next render sees it too.
	const isAsked = useRef(false);

	const check = useCallback(async () => {
		if (isAsked.current) return;
		isAsked.current = true;
		setIsChecking(true);
		try {
			// If this throws, the former answer stays and the error goes on to the caller, after
			// the finally has unlocked the check.
			setAccess(await bridge.checkSystemAudioAccess());
		} finally {
			isAsked.current = false;
			setIsChecking(false);
		}
	}, []);
	useEffect(() => {
		const look = () => inBackground(logger, "Checking access to the computer's sound", check);
		look();
		if (!isMacOS) return;
		addEventListener("focus", look); // back from the system's settings
		return () => removeEventListener("focus", look);
	}, [check, isMacOS]);

	/** Answers whether access is granted now. */
	const request = async (): Promise<boolean> => {
		setIsChecking(true);
		try {
			const known = access ?? (await bridge.checkSystemAudioAccess());
			// Where no question can be brought up, the known answer is passed back: "portal"
			// without supportsOnboardingGrant returns the granted of the last check.
			const answer = canManageSystemAudioInApp(known) ? await bridge.requestSystemAudioAccess() : known;
			setAccess(answer);
			return answer.granted;
		} catch (error) {
			logger.error("Failed to ask for the computer's sound", error);
			return false;
		} finally {
			setIsChecking(false);
		}
	};
	// Spreads the answer, so granted, status and mode can be read directly, even before the first
	// check ends.
	return { ...(access ?? NOT_ASKED_YET), isChecking, check, request };
}
