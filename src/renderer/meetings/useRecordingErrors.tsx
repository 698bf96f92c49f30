import { useEffect, useEffectEvent } from "react";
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
	const { toast } = useToast();
	const { retranscribe } = useTranscriptionJobs();
	const show = useEffectEvent((shown: RecordingError) => {
		const { transcriptionId, rawMessage } = shown;
		const retry = async () => {
			if (transcriptionId) await retranscribe(transcriptionId);
			return true;
		};
		const notice = errorNotice(shown, bridge, toast, retry);
		// Whoever is in a call looks elsewhere.
		const isLasting = shown === useMeetingRecordingStore.getState().trouble;
		const duration = isLasting ? 0 : (notice.duration ?? READING_MS);
		toast({ ...notice, detail: notice.detail ?? rawMessage, duration });
	});
	useEffect(() => {
		if (error) show(error);
	}, [error]);
}
