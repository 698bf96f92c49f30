import { useEffect, useEffectEvent, useRef } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { errorNotice } from "#renderer/dictation/dictationNotices.tsx";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { useTranscriptionJobs } from "#renderer/notes/recordings/useTranscriptionJobs.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { RecordingTrouble } from "#types/meetings.ts";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";

const READING_MS = 10_000;

/** Says once what went wrong with a recording, with the way on. */
export function useRecordingErrors(): void {
	const error = useMeetingRecordingStore((state) => state.error);
	const troubles = useMeetingRecordingStore((state) => state.troubles);
	const { toast, dismiss } = useToast();
	/** Notices that stay for as long as their trouble, with what the overlay says of it. */
	const lasting = useRef(new Map<RecordingError, { id: string; there: RecordingTrouble | null }>());
	const { retranscribe } = useTranscriptionJobs();
	const show = useEffectEvent((shown: RecordingError) => {
		const { transcriptionId, rawMessage } = shown;
		const retry = async () => {
			if (transcriptionId) await retranscribe(transcriptionId);
			return true;
		};
		const notice = errorNotice(shown, bridge, toast, retry);
		const isLasting = useMeetingRecordingStore.getState().troubles.includes(shown);
		const duration = isLasting ? 0 : (notice.duration ?? READING_MS);
		const id = toast({ ...notice, detail: notice.detail ?? rawMessage, duration });
		// Whoever is in a call looks elsewhere. The main process knows whether somebody can read it here.
		const { title, description, action } = notice;
		const there = { title, description, duration, hasButton: Boolean(action) };
		bridge.tellRecordingTrouble(there);
		if (isLasting) lasting.current.set(shown, { id, there });
	});
	useEffect(() => {
		if (error) show(error);
	}, [error]);
	useEffect(() => {
		const over = [...lasting.current].filter(([trouble]) => !troubles.includes(trouble));
		if (over.length === 0) return;
		for (const [trouble, { id }] of over) {
			dismiss(id);
			lasting.current.delete(trouble);
		}
		bridge.tellRecordingTrouble([...lasting.current.values()].at(-1)?.there ?? null);
	}, [troubles, dismiss]);
	useEffect(() => {
		const readHere = () => {
			for (const notice of lasting.current.values()) notice.there = null;
			bridge.tellRecordingTrouble(null);
		};
		addEventListener("focus", readHere);
		return () => removeEventListener("focus", readHere);
	}, []);
}
