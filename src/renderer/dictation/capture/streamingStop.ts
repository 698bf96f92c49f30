import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import { cloudCleanup } from "#renderer/dictation/routes/cloudCleanup.ts";
import { type DictationResult, isNoSpeechError } from "#renderer/dictation/routes/dictationResult.ts";
import { isAgentFailure, makeResult, type ResultNeeds } from "#renderer/dictation/routes/makeResult.ts";
import { reportStreamingUsage } from "#renderer/dictation/routes/reportStreamingUsage.ts";
import { selectTextReader } from "#renderer/settings/selectors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import type { Capture } from "./capture.ts";
import type { HeardLive } from "./streamingCapture.ts";

/** A press of the key by mistake is over sooner. */
const MISTAKE_MS = 2000;
/** Services that don't name the model are taken for the one that does. */
const DEFAULT_MODEL = "nova-3";

interface StreamingStopNeeds extends ResultNeeds {
	bridge: Pick<AppBridge, "cloudReason" | "cloudStreamingUsage">;
}

/**
 * The words of a dictation that was heard while it was spoken. Where they aren't all there, `recognise` makes them from the
 * recording. Nothing said leaves an empty text.
 */
export async function finishStreaming(
	capture: Capture,
	recognise: () => Promise<DictationResult>,
	needs: StreamingStopNeeds,
): Promise<DictationResult> {
	if (!capture.live) return recognise();
	const heard = await capture.live.finish();
	const useHeard = async () => {
		const result = await tidyUp(capture, heard, needs);
		const { source: provider, model } = result;
		capture.metadata = { provider, model };
		reportToAccount(capture, heard, result.text, needs);
		return result;
	};
	const silence = { text: "", rawText: "", source: sourceOf(heard) };
	const { text, isWhole } = heard;
	if (text && isWhole) return useHeard();
	if (isWhole && (capture.durationMs ?? 0) <= MISTAKE_MS) return silence;
	logger.info("The stream gave no whole text, the recording is recognised", { isWhole }, "streaming");
	try {
		return await recognise();
	} catch (error) {
		if (isAgentFailure(error)) throw error;
		if (text) {
			const lossReason = errorMessage(error);
			logger.warn("What was heard live has to do", { error: lossReason }, "streaming");
			const result = await useHeard();
			return isNoSpeechError(error) ? result : { ...result, lossReason };
		}
		if (isWhole && isNoSpeechError(error)) return silence;
		throw error;
	}
}

/** Only of what the account's own cloud has heard: words spoken under another key are no concern of its maker. */
function reportToAccount(capture: Capture, heard: HeardLive, text: string, needs: StreamingStopNeeds): void {
	const settings = needs.settings();
	if (!text || whoHears(settings).route !== "account") return;
	const isTidiedUpThere = settings.useCleanupModel && selectTextReader(settings).provider === "orvasi";
	reportStreamingUsage(needs.bridge, text, (capture.durationMs ?? 0) / 1000, {
		sttProvider: heard.provider,
		sttModel: heard.model ?? DEFAULT_MODEL,
		sttProcessingMs: heard.durationMs,
		sttLanguage: getBaseLanguageCode(settings.preferredLanguage),
		audioSizeBytes: heard.audioBytesSent,
		audioFormat: "linear16",
		clientTotalMs: heard.durationMs,
		sendLogs: !isTidiedUpThere,
	});
}

const sourceOf = ({ provider }: HeardLive): string => `${provider}-streaming`;

async function tidyUp(
	capture: Capture,
	heard: HeardLive,
	needs: StreamingStopNeeds,
): Promise<DictationResult> {
	const { text, provider, model = DEFAULT_MODEL, audioBytesSent, durationMs } = heard;
	const askCloud = cloudCleanup(needs.bridge, {
		sttProvider: provider,
		sttModel: model,
		sttProcessingMs: durationMs,
		sttWordCount: text.split(/\s+/).length,
		sttLanguage: getBaseLanguageCode(needs.settings().preferredLanguage),
		audioDurationMs: capture.durationMs ?? undefined,
		audioSizeBytes: audioBytesSent || undefined,
		audioFormat: "linear16",
	});
	const result = await makeResult(sourceOf(heard), async () => ({ text }), needs, askCloud);
	return { ...result, model };
}
