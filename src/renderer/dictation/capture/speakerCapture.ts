import type { AppBridge } from "#bridge/appBridge.ts";
import { LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { logger } from "#renderer/app/logger.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";
import type { Capture } from "./capture.ts";
import { flushCaptureNode, openAudioContext, openCaptureNode } from "./captureNode.ts";
import type { Microphone } from "./microphone.ts";

const SAMPLE_RATE = 24_000;
const FLUSH_LIMIT_MS = 2000;

type RootSettings = Pick<SettingsValues, "noteFilesEnabled" | "noteFilesPath">;

/**
 * A dictation of which one wants to know who said what. Like a short conversation it has a session in the main process,
 * which records the computer's own sound; the microphone's comes from here. All but the session ends with the capture.
 */
export class SpeakerCapture {
	private token: string | null = null;
	private node: AudioWorkletNode | null = null;
	/** Another recording may hold the computer's sound already, and goes on with it. */
	private hasArmedSystemAudio = false;
	private isSystemAudioHeard = false;
	private isCapturing = false;

	constructor(
		private readonly bridge: AppBridge,
		private readonly capture: Capture,
		private readonly microphone: Pick<Microphone, "open">,
	) {}

	isDictationBatchCapturing(): boolean {
		return this.isCapturing;
	}
	isDictationCapturingSystemAudio(): boolean {
		return this.isCapturing && this.isSystemAudioHeard;
	}

	/** Answers whether it records now; `onError` hears why not, unless the capture was given up. */
	async startDictationBatchCapture(
		{ noteFilesEnabled, noteFilesPath }: RootSettings,
		transcriptionOptions: BatchTranscriptionOptions,
		onError: (message: string) => void,
	): Promise<boolean> {
		try {
			await this.bridge.batchRecordingConfigureRoots({ noteFilesEnabled, noteFilesPath });
			await this._openSession(transcriptionOptions);
			await this._armSystemAudio();
			await this._openMicrophone();
			this.isCapturing = !this.capture.isReleased;
		} catch (error) {
			if (!this.capture.isReleased) {
				logger.error("Dictation batch capture start failed", { error: errorMessage(error) }, "dictation");
				onError(errorMessage(error));
			}
		}
		if (!this.isCapturing) await this.stopDictationBatchCapture({ discard: true });
		return this.isCapturing;
	}

	/** Answers the session, which is still open and can be transcribed; null when there is none. */
	async stopDictationBatchCapture({ discard = false } = {}): Promise<string | null> {
		const isWanted = this.isCapturing && !discard;
		this.isCapturing = false;
		if (this.node && !this.capture.isReleased) await flushCaptureNode(this.node, FLUSH_LIMIT_MS);
		this.capture.release();
		const { token, hasArmedSystemAudio } = this;
		this.token = null;
		this.hasArmedSystemAudio = false;
		if (token && hasArmedSystemAudio) await settle(this.bridge.batchRecordingStopSystemCapture({ token }));
		if (isWanted) return token;
		if (token) await settle(this.bridge.batchRecordingClose({ token }));
		return null;
	}

	private async _openSession(transcriptionOptions: BatchTranscriptionOptions): Promise<void> {
		const live = { transcriptionOptions, vadScope: "noteRecording", onlyIfIdle: true } as const;
		const { noteId } = this.capture.target;
		const opened = await this.bridge.batchRecordingOpen({
			kind: "note",
			noteId,
			transcriptionOptions,
			...(LIVE_CALL_CHAT_ENABLED && { live }),
		});
		if (!opened.success) throw new Error(opened.error || "Failed to open dictation batch session");
		this.token = opened.token;
	}
	/** Without it the microphone's words are still worth having. */
	private async _armSystemAudio(): Promise<void> {
		if (!this.token || this.capture.isReleased) return;
		const armed = await settle(this.bridge.batchRecordingStartSystemCapture({ token: this.token }));
		if (!armed.success) return;
		this.hasArmedSystemAudio = !armed.alreadyActive;
		this.isSystemAudioHeard = armed.systemAudioArmed;
	}
	private async _openMicrophone(): Promise<void> {
		const { bridge, capture, token } = this;
		if (!token || capture.isReleased) return;
		const context = openAudioContext({ sampleRate: SAMPLE_RATE });
		capture.hold(() => context.then((opened) => opened.close()).catch(() => {})); // also without a microphone
		const stream = await this.microphone.open();
		capture.hold(() => {
			for (const track of stream.getTracks()) track.stop();
		});
		this.node = await openCaptureNode(capture, stream, "pcm-streaming-processor", context);
		if (!this.node) return;
		this.node.port.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
			bridge.batchRecordingWrite({ token, source: "mic", buffer: new Uint8Array(data) });
		};
	}
}
