/*
 * Asks on mount whether the speech engine is installed and works, and lets a screen ask again. A
 * check that fails is logged and counts as not installed, so the checking flag is cleared either
 * way.
 */
import { useCallback, useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Whether the speech engine is there and works. */
export function useWhisper() {
	const [whisperInstalled, setWhisperInstalled] = useState(false);
	const [checkingWhisper, setCheckingWhisper] = useState(true);
	const check = useCallback(
		() =>
			bridge
				.checkWhisperInstallation()
				.catch((error: unknown) => {
					logger.error("Error checking whisper.cpp installation:", { error: errorMessage(error) }, "models");
					return { installed: false, working: false };
				})
				.then(({ installed, working }) => {
					setWhisperInstalled(installed && working);
					setCheckingWhisper(false);
				}),
		[],
	);
	useEffect(() => void check(), [check]);
	// Only a repeated check has to raise the flag, which starts out true for the first.
	const checkWhisperInstallation = () => {
		setCheckingWhisper(true);
		return check();
	};
	return { whisperInstalled, checkingWhisper, checkWhisperInstallation };
}
