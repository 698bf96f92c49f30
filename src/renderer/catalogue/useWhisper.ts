import { useCallback, useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Whether the speech engine is there and works. */
export function useWhisper() {
	const [whisperInstalled, setWhisperInstalled] = useState(false);
	const [checkingWhisper, setCheckingWhisper] = useState(false);
	const checkWhisperInstallation = useCallback(async () => {
		setCheckingWhisper(true);
		try {
			const { installed, working } = await bridge.checkWhisperInstallation();
			setWhisperInstalled(installed && working);
		} catch (error) {
			logger.error("Error checking whisper.cpp installation:", { error: errorMessage(error) }, "models");
			setWhisperInstalled(false);
		}
		setCheckingWhisper(false);
	}, []);
	useEffect(() => void checkWhisperInstallation(), [checkWhisperInstallation]);
	return { whisperInstalled, checkingWhisper, checkWhisperInstallation };
}
