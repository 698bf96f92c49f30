import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { engineOf, whoHears } from "#utils/speech/whoHears.ts";
import type { Capture } from "./capture.ts";
import { openAudioContext, openCaptureNode } from "./captureNode.ts";

const PREVIEW_SAMPLE_RATE = 16_000;

/** Sends the capture's sound to the preview of the local engine. Nobody waits for it; a capture does without, too. */
export function startLivePreview(
	capture: Capture,
	stream: MediaStream,
	bridge: AppBridge,
	settings: SettingsValues,
): void {
	const hearer = whoHears(settings);
	let node: AudioWorkletNode | null = null;
	const follow = async (microphone: MediaStream) => {
		if (node) node.port.onmessage = null; // of one that is gone, silence would come between the words
		const context = openAudioContext({ sampleRate: PREVIEW_SAMPLE_RATE });
		node = await openCaptureNode(capture, microphone, "pcm-streaming-processor", context);
		if (!node) return;
		node.port.onmessage = ({ data }: MessageEvent<ArrayBuffer | "flushed">) => {
			if (data !== "flushed") bridge.sendDictationPreviewAudio(new Uint8Array(data));
		};
	};
	const start = async () => {
		await follow(stream);
		if (!node) return;
		capture.onNextMicrophone = (next) => void follow(next).catch(warn);
		capture.hold(() => {
			// What shows so far lacks the last words: it isn't ready before the whole recording is recognised.
			const ending =
				capture.phase === "givenUp"
					? bridge.dismissDictationPreview()
					: bridge.stopDictationPreview({ showCleanup: true });
			ending?.catch(warn);
		});
		await bridge.startDictationPreview({
			provider: engineOf(hearer),
			model: hearer.model,
			language: getBaseLanguageCode(settings.preferredLanguage),
		});
	};
	start().catch(warn);
}
const warn = (error: unknown) =>
	logger.warn("Preview worklet setup failed", { error: errorMessage(error) }, "audio");
