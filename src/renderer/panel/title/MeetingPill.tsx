import "#renderer/ui/button.css";
import "./meetingPill.css";
import { Square } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useShallow } from "zustand/react/shallow";
import { logger } from "#renderer/app/logger.ts";
import { meetingRecorder } from "#renderer/meetings/meetingRecorder.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { useActiveNoteId } from "#renderer/notes/notesStore.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { usePanel } from "#renderer/windows/panelStore.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { levelBars, shortenTitle } from "#utils/meetings/meetingPill.ts";

/** Keeps a recording in sight while the user works elsewhere; its own note shows it itself. */
export function MeetingPill() {
	const { t } = useTranslation();
	const recording = useMeetingRecordingStore(
		useShallow((state) => ({
			isStarting: state.isAnnouncing,
			isRecording: state.isRecording,
			isTranscribing: state.isTranscribing,
			noteId: state.recordingNoteId,
			folderId: state.recordingFolderId,
			title: shortenTitle(state.recordingNoteTitle ?? ""),
			trouble: state.troubles.at(-1)?.title,
		})),
	);
	const isInNotes = usePanel((state) => state.view === "personal-notes");
	const { noteId, folderId } = recording;
	const isInItsNote = useActiveNoteId() === noteId && noteId !== null && isInNotes;
	const isUnderWay = recording.isStarting || recording.isRecording || recording.isTranscribing;
	if (isInItsNote || !isUnderWay) return null;
	const goBack =
		noteId === null
			? undefined
			: () => inBackground(logger, "Opening the recording's note", openNote(noteId, folderId));
	return (
		<div
			role="status"
			className="meeting-pill fixed top-2 left-1/2 z-(--z-menu) max-w-[calc(100vw-2rem)] -translate-x-1/2 [-webkit-app-region:no-drag]"
		>
			{recording.isTranscribing ? (
				<Transcribing title={recording.title} goBack={goBack} />
			) : (
				<Recording
					title={
						recording.trouble ? t(recording.trouble as "notes.capture.notStored.title") : recording.title
					}
					goBack={goBack}
					isStarting={recording.isStarting}
				/>
			)}
		</div>
	);
}

interface PartProps {
	title: string;
	/** Missing when the note was deleted. */
	goBack: (() => void) | undefined;
}
function Transcribing({ title, goBack }: PartProps) {
	const { t } = useTranslation();
	const back = goBack && t("notes.meetingPill.returnToNote");
	const completed = useMeetingRecordingStore((state) => state.batchCompletedChunks);
	const total = useMeetingRecordingStore((state) => state.batchTotalChunks);
	return (
		<>
			<Spinner />
			<span className="num whitespace-nowrap">
				{total > 0
					? t("notes.meetingPill.transcribingProgress", { completed, total })
					: t("notes.meetingPill.transcribing")}
			</span>
			<button
				type="button"
				className="btn btn-quiet btn-sm"
				title={back}
				aria-label={back}
				disabled={!back}
				onClick={goBack}
			>
				<span dir="auto" className="truncate">
					{title}
				</span>
			</button>
		</>
	);
}

function Recording({ title, goBack, isStarting }: PartProps & { isStarting: boolean }) {
	const { t } = useTranslation();
	const back = goBack && t("notes.meetingPill.returnToNote");
	const [isStopping, setIsStopping] = useState(false);
	const stop = () => {
		setIsStopping(true);
		void meetingRecorder
			.stopRecording()
			.catch((error: unknown) => logger.error("The recording can't be stopped", error))
			.finally(() => setIsStopping(false));
	};
	return (
		<>
			<button
				type="button"
				className="flex min-w-0 items-center gap-2.5 enabled:cursor-pointer"
				title={back}
				aria-label={back}
				disabled={!back}
				onClick={goBack}
			>
				{isStarting ? <Spinner /> : <MicrophoneLevel />}
				<span dir="auto" className="truncate">
					{title}
				</span>
				{back && (
					// In a narrow window it would cover the other buttons of the title bar
					<span className="px-2.75 text-sm font-semibold whitespace-nowrap text-muted max-md:hidden">
						{back}
					</span>
				)}
			</button>
			<Tooltip content={t("notes.editor.stop")}>
				<button
					type="button"
					className={classes("btn btn-sm btn-icon", !isStarting && "btn-stop")}
					aria-label={t("notes.editor.stop")}
					disabled={isStopping}
					onClick={stop}
				>
					<Icon of={Square} size="sm" isSolid />
				</button>
			</Tooltip>
		</>
	);
}

/** Apart from the rest, since it is drawn anew on every frame. */
function MicrophoneLevel() {
	const heights = levelBars(useMeetingRecordingStore((state) => state.currentMicLevel));
	return (
		<span className="bars" aria-hidden="true">
			{heights.map((height, bar) => (
				// biome-ignore lint/suspicious/noArrayIndexKey: the bars never change places
				<i key={bar} className="animate-none!" style={{ height: `${height}%` }} />
			))}
		</span>
	);
}
