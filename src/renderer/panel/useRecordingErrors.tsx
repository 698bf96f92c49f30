import { useEffect, useEffectEvent, useRef } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorNotice } from "#renderer/dictation/dictationNotices.tsx";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { goOnRecording } from "#renderer/notes/noteRequests.ts";
import { useTranscriptionJobs } from "#renderer/notes/recordings/useTranscriptionJobs.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { RecordingTrouble } from "#types/meetings.ts";
import type { RecordingError } from "#utils/dictation/recordingErrors.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { shorten } from "#utils/lib/shorten.ts";

const READING_MS = 10_000;
/** Whoever has just started again looks around first. */
const GOING_ON_MS = 60_000;
const NAME_CHARS = 40;

/** Says once what went wrong with a recording, with the way on. */
export function useRecordingErrors(): void {
	const error = useMeetingRecordingStore((state) => state.error);
	const troubles = useMeetingRecordingStore((state) => state.troubles);
	const isRecorded = useMeetingRecordingStore((state) => state.isAnnouncing || state.isRecording);
	const { toast, dismiss } = useToast();
	/** The notice whose button goes on with a recording that was cut off. */
	const wayOn = useRef("");
	/** Notices that stay for as long as their trouble, with what the overlay says of it. */
	const lasting = useRef(new Map<RecordingError, { id: string; there: RecordingTrouble | null }>());
	const { retranscribe } = useTranscriptionJobs();
	const show = useEffectEvent((shown: RecordingError) => {
		const { transcriptionId, rawMessage, recorded } = shown;
		const retry = async () => {
			if (transcriptionId) await retranscribe(transcriptionId);
			return true;
		};
		const failure = errorNotice(shown, bridge, toast, retry);
		const notice = recorded ? withWayOn(failure, recorded, () => dismiss(id)) : failure;
		const isLasting = useMeetingRecordingStore.getState().troubles.includes(shown);
		const duration = isLasting ? 0 : (notice.duration ?? READING_MS);
		const id = toast({ ...notice, detail: notice.detail ?? rawMessage, duration });
		if (recorded) wayOn.current = id;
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
		if (!isRecorded || !wayOn.current) return;
		dismiss(wayOn.current); // somebody has gone on by another way: the button would begin one more
		wayOn.current = "";
		bridge.tellRecordingTrouble(null);
	}, [isRecorded, dismiss]);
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

/** Names the note: another one may be open, whose own button would lead the rest there. */
function withWayOn(
	notice: ToastOptions,
	note: NonNullable<RecordingError["recorded"]>,
	close: () => void,
): ToastOptions {
	const goOn = () => {
		close();
		inBackground(logger, "Going on with a recording", goOnRecording(note));
	};
	const name = shorten(note.title.trim() || i18n.t("dashboard.untitledNote"), NAME_CHARS);
	return {
		...notice,
		title: `${notice.title} · ${name}`,
		duration: GOING_ON_MS,
		action: (
			<Button size="sm" onClick={goOn}>
				{i18n.t("notes.capture.recordInto")}
			</Button>
		),
	};
}
