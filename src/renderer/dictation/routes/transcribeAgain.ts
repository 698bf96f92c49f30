import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { cleanUpTranscription } from "./cleanupStep.ts";
import { getCurrentTranscriptionSettings } from "./transcriptionSettings.ts";

type Bridge = Pick<AppBridge, "retryTranscription" | "updateTranscriptionText">;

/** Recognises a stored recording with the engine of this moment, and tidies its words up as a new dictation's. */
export async function transcribeAgain(id: number, bridge: Bridge) {
	const answer = await bridge.retryTranscription(id, getCurrentTranscriptionSettings());
	if (!answer.success || !("transcription" in answer) || !answer.transcription) return answer;
	return { ...answer, transcription: await tidyUp(answer.transcription, bridge) };
}

/** Without an agent that answers, the row stays as it was recognised. */
async function tidyUp(row: TranscriptionItem, bridge: Bridge): Promise<TranscriptionItem> {
	const { id, text } = row;
	try {
		const { text: tidy } = await cleanUpTranscription(text, "retry", getSettings);
		if (tidy === text) return row;
		const updated = await bridge.updateTranscriptionText(id, tidy, text);
		return (updated.success && updated.transcription) || row;
	} catch (error) {
		logger.warn(
			"A recording that was tried again isn't tidied up",
			{ error: errorMessage(error) },
			"reasoning",
		);
		return row;
	}
}
