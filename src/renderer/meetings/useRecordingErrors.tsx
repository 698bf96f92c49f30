import { useEffect, useEffectEvent, useRef } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { errorNotice } from "#renderer/dictation/dictationNotices.tsx";
import { useTranscriptionJobs } from "#renderer/notes/recordings/useTranscriptionJobs.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";
import { useMeetingRecordingStore } from "./meetingRecordingStore.ts";

const READING_MS = 10_000;

/** Says once what went wrong with a recording, with the way on. */
export function useRecordingErrors(): void {
	const error = useMeetingRecordingStore((state) => state.error);
	const hasTrouble = useMeetingRecordingStore((state) => state.trouble !== null);
	const isRecording = useMeetingRecordingStore((state) => state.isRecording);
	const { toast, dismiss } = useToast();
	const lasting = useRef("");
	const { retranscribe } = useTranscriptionJobs();
	const show = useEffectEvent((shown: RecordingError) => {
		const { transcriptionId, rawMessage } = shown;
		const retry = async () => {
			if (transcriptionId) await retranscribe(transcriptionId);
			return true;
		};
		const notice = errorNotice(shown, bridge, toast, retry);
		const isLasting = shown === useMeetingRecordingStore.getState().trouble;
		const duration = isLasting ? 0 : (notice.duration ?? READING_MS);
		const id = toast({ ...notice, detail: notice.detail ?? rawMessage, duration });
		if (isLasting) lasting.current = id;
		// Whoever is in a call looks elsewhere. But the overlay lies over the notice here, and has no button to go on.
		const { title, description, action } = notice;
		const isToldThere = action ? document.hidden : !document.hasFocus();
		if (isToldThere) bridge.tellRecordingTrouble({ title, description, duration });
	});
	useEffect(() => {
		if (error) show(error);
	}, [error]);
	useEffect(() => {
		// At the end of a recording it still says why words are missing, until the next one begins.
		if (hasTrouble || !isRecording || !lasting.current) return;
		dismiss(lasting.current);
		lasting.current = "";
		bridge.tellRecordingTrouble(null);
	}, [hasTrouble, isRecording, dismiss]);
}
