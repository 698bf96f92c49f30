/*
 * Sends a recording to the account's cloud and hands what it heard to `makeResult`, which is
 * shared with other routes. `hear` uploads within `withSessionRefresh`, and `tidyUp` is passed
 * along for the clean-up. The two share `report`, and the id goes into the final result, so
 * recognition has to succeed before either is read.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { SESSION_EXPIRED, withSessionRefresh } from "#renderer/account/withSessionRefresh.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import type { CloudSttReport } from "#types/speech.ts";
import type { AskCloud } from "./cleanupStep.ts";
import { cloudCleanup } from "./cloudCleanup.ts";
import { DictationFailure, type DictationResult } from "./dictationResult.ts";
import { makeResult, type ResultNeeds } from "./makeResult.ts";

export interface AccountRouteNeeds extends ResultNeeds {
	bridge: Pick<AppBridge, "cloudTranscribe" | "cloudReason">;
	getCustomDictionaryPrompt(): string | undefined;
}

/** One recording through the maker's cloud, under the account that is signed in. */
export async function transcribeWithAccount(
	recording: Blob,
	needs: AccountRouteNeeds,
): Promise<DictationResult> {
	const { bridge } = needs;
	const settings = needs.settings();
	const language = getBaseLanguageCode(settings.preferredLanguage);
	const prompt = needs.getCustomDictionaryPrompt();
	// True when the same cloud will also tidy up the words; the upload then carries `sendLogs` as
	// "false".
	const isTidiedUpThere = settings.useCleanupModel && selectTextReader(settings).provider === "orvasi";
	let clientTranscriptionId: string | undefined;
	let report: CloudSttReport = {};

	const hear = async () => {
		// The bytes are read within `hear`, so a repeated run makes its own array from the
		// recording.
		const reply = await bridge.cloudTranscribe(new Uint8Array(await recording.arrayBuffer()), {
			...(language && { language }),
			...(prompt && { prompt }),
			...(isTidiedUpThere && { sendLogs: "false" }),
		});
		if (!reply.success) {
			const { code, error } = reply;
			// An expired session gets the message key for that, whatever key the reply has; other
			// failures keep theirs.
			const messageKey = code === "AUTH_EXPIRED" ? SESSION_EXPIRED : reply.messageKey;
			throw new DictationFailure(error || "Cloud transcription failed", { code, messageKey });
		}
		const { sttProvider, sttModel, sttProcessingMs, sttWordCount, sttLanguage, audioDurationMs } = reply;
		report = { sttProvider, sttModel, sttProcessingMs, sttWordCount, sttLanguage, audioDurationMs };
		({ clientTranscriptionId } = reply);
		return reply;
	};
	const tidyUp: AskCloud = (text) => {
		// Put together at the call, not before: until `hear` has succeeded, `report` is still
		// empty.
		const about = { ...report, audioSizeBytes: recording.size, audioFormat: recording.type };
		return cloudCleanup(bridge, about)(text);
	};
	const result = await makeResult("orvasi", () => withSessionRefresh(hear), needs, tidyUp);
	return { ...result, ...(clientTranscriptionId && { clientTranscriptionId }) };
}
