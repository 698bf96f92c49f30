import type { AppBridge, BridgeEvents } from "#bridge/appBridge.ts";
import { LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { logger } from "#renderer/app/logger.ts";
import {
	connectStream,
	flushCaptureNode,
	openAudioContext,
	openDeafNode,
} from "#renderer/dictation/capture/captureNode.ts";
import type { Holder } from "#renderer/dictation/capture/holder.ts";
import type { Microphone } from "#renderer/dictation/capture/microphone.ts";
import { RecordedMicrophone } from "#renderer/dictation/capture/recordedMicrophone.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { MeetingStreamingOptions, OneOnOneAttendee, RecordingKind } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { settle } from "#utils/lib/settle.ts";
import { captureError } from "#utils/meetings/captureErrors.ts";
import { captureDisplayAudio } from "./displayAudio.ts";
import { getBatchTranscriptionOptions } from "./meetingRecordingBatch.ts";

const SAMPLE_RATE = 24_000;
/** A busy page may get its last sound late, but not for ever. */
const FLUSH_LIMIT_MS = 2000;

type SessionBridge = Pick<
	AppBridge,
	| "batchRecordingOpen"
	| "batchRecordingStartSystemCapture"
	| "batchRecordingStopSystemCapture"
	| "batchRecordingWrite"
	| "batchRecordingMove"
	| "batchRecordingClose"
	| "onBatchRecordingError"
	| "meetingTranscriptionStart"
	| "onSoundServerChanged"
>;
interface SessionOptions {
	kind: RecordingKind;
	noteId: number | null;
	settings: SettingsValues;
	/** A dictation's live transcript gives way to that of a conversation. */
	isDictation?: boolean;
	/** Who transcribes it while it runs; otherwise that comes at its end. */
	streaming?: MeetingStreamingOptions;
}
interface SessionEvents {
	/** It is heard while it runs, and this is the only other one who takes part. */
	onStreaming?(attendee: OneOnOneAttendee | null): void;
	/** From now on, which may be before the microphone is open. */
	onSystemAudio(): void;
	/** The recording goes on all the same. */
	onError(error: RecordingError): void;
	/** What was told by this title is over. */
	onRecovered?(title: string): void;
}

/**
 * A recording of which one wants to know who said what. It has a session in the main process, which hears what the
 * computer plays; the microphone's sound comes from here. All but the session ends with its owner.
 */
export class SessionCapture {
	private token: string | null = null;
	private movedTo: number | null = null;
	private isStreamed = false;
	private readonly nodes = new Set<AudioWorkletNode>();
	private analyser: AnalyserNode | null = null;

	constructor(
		private readonly bridge: SessionBridge,
		private readonly owner: Holder,
		private readonly microphone: Pick<Microphone, "open" | "pick">,
		private readonly events: SessionEvents,
	) {}

	/** Without a session nothing was recorded, and no microphone opened. */
	get hasSession(): boolean {
		return this.token !== null;
	}
	/** Of whichever microphone is open. */
	getMicAnalyser(): AnalyserNode | null {
		return this.analyser;
	}

	/** Resolves once something is heard, or when the owner has given up. Rejects when nothing can be. */
	async start(options: SessionOptions): Promise<void> {
		const token = await this._openSession(options);
		if (this.owner.isReleased) return;
		const listening = options.streaming && this._stream(token, options.noteId, options.streaming);
		listening?.catch(() => {}); // the microphone may fail first
		// It may have to ask first, and what is said meanwhile counts.
		const computer = options.isDictation ? undefined : this._recordComputer(token);
		try {
			await this._recordMicrophone(token);
			void computer?.then(({ failure }) => this._tellOf(failure));
		} catch (error) {
			if (!(await computer)?.isRecorded) throw error;
			this._onMicrophoneLost(error);
		}
		await listening;
	}
	/** In a dictation, after the tone that begins it: that would be recorded as theirs. */
	recordOthers(): void {
		if (this.token) void this._recordComputer(this.token);
	}
	/** And before the tone that ends it. */
	async leaveOthers(): Promise<void> {
		if (this.token) await settle(this.bridge.batchRecordingStopSystemCapture({ token: this.token }));
	}
	/** All that is written from now on will be heard, however long that takes to begin. */
	private async _stream(
		token: string,
		noteId: number | null,
		streaming: MeetingStreamingOptions,
	): Promise<void> {
		const started = await this.bridge.meetingTranscriptionStart({ ...streaming, noteId, token });
		if (this.owner.isReleased) return;
		if (!started.success) throw new Error(started.error);
		this.isStreamed = true;
		this.events.onStreaming?.(started.oneOnOneAttendee);
	}

	/** Its words go into another note. */
	moveTo(noteId: number): void {
		this.movedTo = noteId; // there may be no session yet
		if (this.token) void settle(this.bridge.batchRecordingMove({ token: this.token, noteId }));
	}

	/** Answers the session, which is still open and can be transcribed. */
	async stop(): Promise<string | null> {
		if (!this.owner.isReleased)
			await Promise.all([...this.nodes].map((node) => flushCaptureNode(node, FLUSH_LIMIT_MS)));
		this.owner.release();
		const { token } = this;
		this.token = null;
		return token;
	}
	/** Nothing of it is kept. */
	async discard(): Promise<void> {
		this.owner.release();
		const { token } = this;
		this.token = null;
		if (token) await settle(this.bridge.batchRecordingClose({ token }));
	}

	private async _openSession(options: SessionOptions): Promise<string> {
		const { kind, noteId, settings, isDictation, streaming } = options;
		const transcriptionOptions = getBatchTranscriptionOptions(settings);
		const vadScope = kind === "meeting" ? "meeting" : "noteRecording";
		const live = { transcriptionOptions, vadScope, onlyIfIdle: isDictation } as const;
		const opened = await this.bridge.batchRecordingOpen({
			kind,
			noteId,
			transcriptionOptions,
			isDictation,
			...(LIVE_CALL_CHAT_ENABLED && !streaming && { live }),
		});
		if (!opened.success) throw new Error(opened.error || "Failed to open batch recording session");
		this.token = opened.token;
		if (this.movedTo !== null) this.moveTo(this.movedTo);
		if (this.owner.isReleased) await this.discard();
		this.owner.hold(this.bridge.onBatchRecordingError((failure) => this._onFailure(failure)));
		return opened.token;
	}

	private _onFailure({ token, lost, error }: BridgeEvents["batch-recording-error"]): void {
		const texts = lost === "storage" ? "notes.capture.notStored" : "notes.capture.systemAudioLost";
		if (token !== this.token) return;
		const failure = captureError(texts, error ?? undefined);
		// What is heard at once needs no room for its sound.
		if (lost === "storage" && this.isStreamed) failure.messageKey = "notes.capture.notStored.heard";
		if (error === null) this.events.onRecovered?.(failure.title);
		else this.events.onError(failure);
	}

	private async _recordMicrophone(token: string): Promise<void> {
		const { owner, bridge, microphone } = this;
		const context = openAudioContext({ sampleRate: SAMPLE_RATE });
		const opened = this._openNode({ token, source: "mic", context });
		opened.catch(() => {}); // the microphone may fail first
		const lost = captureError("notes.capture.microphoneLost").title;
		owner.hold(() => this.events.onRecovered?.(lost)); // nobody needs to connect one any more
		const chosen = new RecordedMicrophone(
			owner,
			{ bridge, microphone },
			{
				orSelected: true,
				record: async (stream, input, ready) => {
					const node = await opened;
					if (!node || input.isReleased) return;
					this.analyser ??= new AnalyserNode(node.context, { fftSize: 256, smoothingTimeConstant: 0.4 });
					const source = connectStream(stream, this.analyser);
					input.hold(() => source.disconnect());
					await ready;
					if (input.isReleased) return;
					source.connect(node);
					this.events.onRecovered?.(lost);
				},
				onLost: (error) => this._onMicrophoneLost(error),
			},
		);
		await chosen.start();
	}
	private _onMicrophoneLost(error?: unknown): void {
		if (this.owner.isReleased) return;
		const reason = error === undefined ? undefined : errorMessage(error);
		logger.error("Mic capture failed", { error: reason }, "meeting");
		this.events.onError(captureError("notes.capture.microphoneLost", reason));
	}

	/** Without it the microphone's words are still worth having. */
	private async _recordComputer(token: string): Promise<{ isRecorded: boolean; failure?: string }> {
		const answer = await settle(this.bridge.batchRecordingStartSystemCapture({ token }));
		if (this.owner.isReleased) return { isRecorded: false };
		const strategy = answer.success ? answer.systemAudioStrategy : undefined;
		const isRecorded =
			(answer.success && answer.systemAudioArmed) ||
			(strategy === "loopback" && (await this._recordDisplay(token)));
		if (!answer.success) logger.warn("System audio capture failed", { error: answer.error }, "meeting");
		if (isRecorded && !this.owner.isReleased) {
			this.owner.isSystemAudioRecorded = true;
			this.events.onSystemAudio();
		}
		return { isRecorded, ...(!answer.success && { failure: answer.error }) };
	}
	private _tellOf(failure?: string): void {
		if (failure === undefined || this.owner.isReleased) return;
		this.events.onError(captureError("notes.capture.systemAudioLost", failure));
	}
	/** Where only a window can. */
	private async _recordDisplay(token: string): Promise<boolean> {
		try {
			const stream = await captureDisplayAudio();
			const { owner } = this;
			owner.hold(() => {
				for (const track of stream.getTracks()) track.stop();
			});
			const context = openAudioContext({ sampleRate: SAMPLE_RATE });
			const node = await this._openNode({ token, source: "system", context });
			const source = node && connectStream(stream, node);
			owner.hold(() => source?.disconnect());
			const onEnded = () => this.events.onError(captureError("notes.capture.systemAudioLost"));
			stream.getAudioTracks()[0]?.addEventListener("ended", onEnded);
			return true;
		} catch (error) {
			const details = { error: errorMessage(error) };
			logger.warn("System audio loopback failed, continuing with mic only", details, "meeting");
			return false;
		}
	}

	private async _openNode(to: {
		token: string;
		source: CaptureSource;
		context: Promise<AudioContext>;
	}): Promise<AudioWorkletNode | null> {
		const { token, source, context } = to;
		const node = await openDeafNode(this.owner, "pcm-streaming-processor", context);
		if (!node) return null;
		node.port.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
			this.bridge.batchRecordingWrite({ token, source, buffer: new Uint8Array(data) });
		};
		this.nodes.add(node);
		this.owner.hold(() => void this.nodes.delete(node));
		return node;
	}
}
