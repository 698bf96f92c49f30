/*
 * Turns the sound of a running dictation into words on screen, piece by piece. A timer hands the
 * frames gathered since the last pass to the recogniser and appends what it answers to the preview
 * window. One session object carries the frames, the timer and the abort controller. Each pass
 * keeps hold of the session it was started for, so it can tell after the wait whether that is
 * still the current one. Stopping ends the passes but keeps the session, because completing and
 * resizing still need it; hiding drops it.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { LocalTranscriptionProvider } from "#types/inference.ts";
import type { Result } from "#types/result.ts";
import type { Rect } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { computeFloat32RMS, pcm16ToWav, wavToFloat32Samples } from "#utils/speech/wav.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import type { Recognise } from "./recognise.ts";

/**
 * A tick that finds a pass still at work does nothing, and the frames pile up for a later one. If
 * the pass begun at 1.5 s takes 4 s, the ticks at 3 and 4.5 s are skipped, and the one at 6 s
 * takes 4.5 s of sound.
 */
const PASS_INTERVAL_MS = 1500;
/** Quieter audio is never sent to an engine. */
const QUIET_LEVEL = 0.002;
const scope = "transcription";

export interface DictationPreviewNeeds {
	windowManager: Pick<
		WindowManager,
		| "showTranscriptionPreview"
		| "appendTranscriptionPreview"
		| "holdTranscriptionPreview"
		| "completeTranscriptionPreview"
		| "hideTranscriptionPreview"
		| "resizeTranscriptionPreview"
	>;
	recognise: Recognise;
	log?: Pick<Log, "warn" | "error">;
}
interface PreviewOptions {
	provider: LocalTranscriptionProvider;
	model: string;
	language?: string;
}
interface Session extends PreviewOptions {
	/**
	 * Words are appended only while listening. Held keeps them on screen without new ones, final
	 * shows the finished text.
	 */
	phase: "listening" | "held" | "final";
	/** What came since the last pass. */
	heard: Uint8Array[];
	isTranscribing: boolean;
	timer: NodeJS.Timeout;
	cancel: AbortController;
}

/** Shows the words while somebody dictates. A late answer belongs to the dictation that asked, never to the next. */
export class DictationPreview {
	private session: Session | null = null;
	private readonly log: Pick<Log, "warn" | "error">;

	constructor(private readonly needs: DictationPreviewNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	start(options: PreviewOptions): void {
		// Without this the timer of an unfinished dictation would go on beside the new one.
		this._end();
		const session: Session = {
			...options,
			phase: "listening",
			heard: [],
			isTranscribing: false,
			timer: setInterval(() => void this._transcribe(session), PASS_INTERVAL_MS),
			cancel: new AbortController(),
		};
		this.session = session;
		inBackground(this.log, "The dictation preview", () =>
			this.needs.windowManager.showTranscriptionPreview(""),
		);
	}

	/** 16-bit samples, mono, 16 kHz. */
	hear(frame: Uint8Array): void {
		// The frame is kept by reference until a pass takes it, so the caller must not write into
		// it again. Frames that come after the stop are dropped.
		if (this.session?.phase === "listening") this.session.heard.push(frame);
	}

	/** The words stay until the finished text replaces them. That needs the engine now: no pass may hold it up. */
	stop({ showCleanup = false } = {}): void {
		const { session } = this;
		if (!session) return;
		clearInterval(session.timer);
		session.cancel.abort();
		// A second stop, or one after the finished text, must not put the window back on hold.
		if (session.phase !== "listening") return;
		session.phase = "held";
		this.needs.windowManager.holdTranscriptionPreview({ showCleanup: showCleanup === true });
	}

	complete(text?: string): void {
		if (!this.session) return;
		// Blank text has nothing to show, so the preview closes instead of staying on hold.
		if (!text?.trim()) return this.hide();
		this.session.phase = "final";
		this.needs.windowManager.completeTranscriptionPreview(text);
	}

	hide(): void {
		this._end();
		this.needs.windowManager.hideTranscriptionPreview();
	}

	resize(width: number, height: number): Result<{ bounds: Rect }> {
		if (!this.session) return { success: false, error: "Preview session not active" };
		return this.needs.windowManager.resizeTranscriptionPreview(width, height);
	}

	private _end(): void {
		clearInterval(this.session?.timer);
		this.session?.cancel.abort(); // the engine is free for the next dictation
		this.session = null;
	}

	/** One pass at a time, each over what was said since the last one. */
	private async _transcribe(session: Session): Promise<void> {
		if (session.isTranscribing || session.heard.length === 0) return;
		// Emptying the list and joining its frames happens before any wait, so a frame that
		// arrives during the pass goes to the next one. A piece that proves too quiet is gone too,
		// and isn't added to later sound.
		const wav = pcm16ToWav(Buffer.concat(session.heard.splice(0)));
		if (computeFloat32RMS(wavToFloat32Samples(wav)) < QUIET_LEVEL) return;
		session.isTranscribing = true;
		try {
			const { provider, model, language, cancel } = session;
			const work = { context: "dictation", signal: cancel.signal } as const;
			const result = await this.needs.recognise(
				wav,
				{ hearer: onThisComputer(provider, model), language },
				work,
			);
			// The engine may answer although it was aborted, and by then the dictation may have
			// been stopped or replaced.
			if (this.session !== session || session.phase !== "listening") return;
			const text = result.text?.trim();
			if (result.success && text) this.needs.windowManager.appendTranscriptionPreview(text);
			else this.log.warn("Dictation preview without words", { message: result.message }, scope);
		} catch (error) {
			if (session.cancel.signal.aborted) return;
			this.log.error("Dictation preview failed", { error: errorMessage(error) }, scope);
		} finally {
			// The flag belongs to this session, so a late end can't open the way for a second pass
			// in the next one.
			session.isTranscribing = false;
		}
	}
}
