/*
 * Records a dictation through a session in the main process and has its words put into a note. The
 * start opens a `SessionCapture` and hangs moving, stopping and the other side's sound on the
 * capture as callbacks, so that after it returns control comes back through these. Stopping leads
 * to `finish`, which takes the session's token, has it transcribed and takes the capture from
 * "closed" by way of "recognised" or "failed" to "delivered".
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { transcribeBatchSession } from "#renderer/dictation/capture/meetingRecordingBatch.ts";
import { SessionCapture } from "#renderer/dictation/capture/sessionCapture.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";
import { canSpeakerDictationLabel } from "#utils/dictation/speakerDictationSupport.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { movedError, startError } from "#utils/meetings/captureErrors.ts";
import { type Capture, withinLimit } from "./capture.ts";
import type { Microphone } from "./microphone.ts";

/** Whether a dictation tells speakers apart. */
export function shouldUseSpeakerDictation(
	settings: Pick<
		SettingsValues,
		"speakerDiarizationEnabled" | "dictationDestination" | "dictationTargetNoteId"
	>,
): boolean {
	if (!settings.speakerDiarizationEnabled) return false;
	if (settings.dictationDestination !== "note" || settings.dictationTargetNoteId === null) return false;
	return canSpeakerDictationLabel(getCachedCapabilities().audio.systemAudioStrategy);
}

interface SpeakerDictationNeeds {
	bridge: AppBridge;
	settings: () => SettingsValues;
	microphone: Microphone;
	onError(error: RecordingError, capture: Capture): void;
	/** The computer's sound is recorded, too, from now on. */
	onSystemAudio(capture: Capture): void;
	/** Its lines went to the note. */
	onAdded(text: string): void;
}
/**
 * Records a dictation like a short conversation. The main process recognises both sides of it and puts them into the note.
 * Answers whether it records now; null when the disk takes no recording, without which a dictation gets on.
 */
export async function startSpeakerDictation(
	capture: Capture,
	needs: SpeakerDictationNeeds,
): Promise<boolean | null> {
	const { bridge, settings, microphone, onError } = needs;
	let trouble = "";
	const session = new SessionCapture(bridge, capture, microphone, {
		onSystemAudio: () => needs.onSystemAudio(capture),
		onError: (error) => {
			trouble = error.title;
			onError(error, capture);
		},
		onRecovered: (title) => {
			// Only the latest trouble is withdrawn: if A is reported and then B, the recovery of A
			// leaves B standing.
			if (title === trouble) bridge.tellRecordingTrouble(null);
		},
	});
	// `session.stop()` releases the capture before it reads the token. Discarding in the
	// "stopping" phase would clear that token and close the session `finish` is about to
	// transcribe.
	capture.hold(() => {
		if (capture.phase !== "stopping") return session.discard();
	});
	const { noteId } = capture.target;
	// Set before the start, as the note may change while the session opens; `moveTo` remembers it
	// until there is a token.
	capture.onMoved = (movedTo) => session.moveTo(movedTo);
	try {
		await session.start({ kind: "note", noteId, settings: settings(), isDictation: !capture.isConversation });
	} catch (error) {
		// The capture went on to another phase during the start, so the error is no longer told.
		if (capture.phase !== "starting") return false;
		if (!session.hasSession && !capture.isConversation) return null;
		const disk = await bridge.getFullDisk().catch(() => null);
		if (capture.advance("failed")) onError(startError(error, disk), capture);
		return false;
	}
	capture.onCueOver = () => session.recordOthers();
	capture.leaveOthers = () => session.leaveOthers();
	capture.stopRecorder = () =>
		inBackground(logger, "Telling speakers apart", finish(capture, session, needs));
	return capture.advance("recorded");
}

async function finish(
	capture: Capture,
	session: SessionCapture,
	needs: SpeakerDictationNeeds,
): Promise<void> {
	const { bridge, settings } = needs;
	const token = await session.stop();
	// When the application ends, its next start goes on with the session.
	if (!token || capture.isCancelled || !capture.advance("closed")) return;
	capture.dropWords = () => bridge.batchRecordingClose({ token });
	await withinLimit(capture, async () => {
		const {
			text,
			error,
			noteId,
			transcriptionId: id,
		} = await transcribeBatchSession(bridge, {
			token,
			kind: "note",
			settings: settings(),
		});
		// Cancelling may come while the transcription runs, so an entry it has stored by then is
		// deleted again.
		if (capture.isCancelled) {
			if (id) await bridge.deleteTranscription(id);
			return;
		}
		if (id) capture.row = Promise.resolve({ id, hasAudio: true, isClosed: true });
		capture.advance(error ? "failed" : "recognised");
		// With target note 5 and an answer of 7, the move is reported instead of the added text; a
		// null `noteId` counts as not moved.
		if (noteId !== null && noteId !== capture.target.noteId) needs.onError(movedError(), capture);
		else if (text) needs.onAdded(text);
		if (error) needs.onError(error, capture);
		capture.advance("delivered");
	});
}
