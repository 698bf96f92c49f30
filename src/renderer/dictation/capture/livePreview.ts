import type { AppBridge } from "#bridge/appBridge.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import { logger } from "#renderer/app/logger.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { MONO_WORKLET_OPTIONS } from "#utils/dictation/monoWorkletOptions.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Capture } from "./capture.ts";
import { getWorkletBlobUrl } from "./captureWorklets.ts";

const PREVIEW_SAMPLE_RATE = 16_000;

/** Sends the capture's sound to the preview of the local engine. Nobody waits for it; a capture does without, too. */
export function startLivePreview(
	capture: Capture,
	stream: MediaStream,
	bridge: AppBridge,
	settings: SettingsValues,
): void {
	const isNvidia = settings.localTranscriptionProvider === "nvidia";
	const start = async () => {
		const context = new AudioContext({ sampleRate: PREVIEW_SAMPLE_RATE });
		capture.hold(() => void context.close().catch(() => {})); // the microphone's own end may close it first
		await context.audioWorklet.addModule(getWorkletBlobUrl());
		if (capture.isReleased) return;
		const node = new AudioWorkletNode(context, "pcm-streaming-processor", MONO_WORKLET_OPTIONS);
		node.port.onmessage = ({ data }: MessageEvent<ArrayBuffer | "flushed">) => {
			if (data !== "flushed") bridge.sendDictationPreviewAudio(new Uint8Array(data));
		};
		context.createMediaStreamSource(stream).connect(node);
		capture.hold(() => {
			node.port.postMessage("stop");
			node.port.onmessage = null; // the browser keeps the node, and would keep the capture and its sound with it
			// What shows so far lacks the last words: it isn't ready before the whole recording is recognised.
			const ending =
				capture.phase === "givenUp"
					? bridge.dismissDictationPreview()
					: bridge.stopDictationPreview({ showCleanup: true });
			ending?.catch(warn);
		});
		await bridge.startDictationPreview({
			provider: isNvidia ? "nvidia" : "whisper",
			model: isNvidia ? settings.parakeetModel : settings.whisperModel,
			language: getBaseLanguageCode(settings.preferredLanguage),
		});
	};
	start().catch(warn);
}
const warn = (error: unknown) =>
	logger.warn("Preview worklet setup failed", { error: errorMessage(error) }, "audio");
