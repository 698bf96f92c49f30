import "#renderer/ui/card.css";
import "#renderer/ui/rows.css";
import "./recordings.css";
import type { TFunction } from "i18next";
import { CircleAlert } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { buildModelErrorMessage } from "#renderer/reasoning/modelErrorToast.tsx";
import { Button } from "#renderer/ui/Button.tsx";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge, Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { RecordingPlayer } from "#renderer/ui/RecordingPlayer.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { TranscriptionItem, TranscriptionJob } from "#types/store.ts";
import { NO_SPEECH_CODE, NO_SPEECH_MESSAGE } from "#utils/speech/normalizeSttResult.ts";
import { jobProgress } from "./transcriptionJobStore.ts";
import { useRecordingFacts } from "./useRecordingFacts.ts";
import { useTranscriptionJobs } from "./useTranscriptionJobs.ts";

interface RecordingCardProps {
	recording: TranscriptionItem;
	/** That transcribes it right now, or will. */
	job: TranscriptionJob | undefined;
	/** The note's transcript knows who said what in it, which another transcription can't tell. */
	hasSpeakers: boolean;
	isSelected: boolean;
	/** Others are selected: what selects this one is in sight, too. */
	isSelecting: boolean;
	onSelect: (isRange: boolean) => void;
	onOpen: () => void;
	onMove: () => void;
	/** Summarizes it; none while it is still being transcribed for the first time. */
	brewButton: ReactNode;
}
export function RecordingCard(props: RecordingCardProps) {
	const { recording, job, hasSpeakers, isSelected, isSelecting, onSelect, onOpen, onMove, brewButton } =
		props;
	const { t } = useTranslation();
	const { time, length, engine } = useRecordingFacts()(recording);
	const hasShift = useRef(false);
	const isPending = recording.status === "processing";
	const state = job
		? t(job.status === "queued" ? "notes.recordings.queued" : "notes.recordings.transcribing")
		: isPending && t("notes.recordings.pending");
	const hasFailed = recording.status === "failed" && !state;
	const error = hasFailed ? describeFailure(recording, t) : null;
	const text = recording.text.trim();
	const progress = job && jobProgress(job);
	return (
		<article className={classes("card recording", isSelected && "is-chosen")} aria-label={time}>
			<button
				type="button"
				className="item-cover"
				aria-label={`${t("notes.recordings.openTranscript")}: ${time}`}
				onClick={onOpen}
			/>
			<header>
				<Checkbox
					className={isSelecting ? "is-offered" : undefined}
					aria-label={t("notes.recordings.bulk.select")}
					checked={isSelected}
					onClickCapture={({ shiftKey }) => {
						hasShift.current = shiftKey;
					}}
					onChange={() => onSelect(hasShift.current)}
				/>
				<b>{time}</b>
				{length && <span className="num">{length}</span>}
				<span className="truncate">{engine}</span>
				{state && (
					<span className="cluster ms-auto gap-1.5 text-primary" role="status">
						<Spinner />
						{state}
					</span>
				)}
				{hasFailed && (
					<span className="ms-auto">
						<Badge tone="danger">
							<Icon of={CircleAlert} size="sm" />
							{t("notes.recordings.failed")}
						</Badge>
					</span>
				)}
			</header>
			{error && (
				<p className="line-clamp-2 text-sm wrap-anywhere text-destructive" title={error}>
					{error}
				</p>
			)}
			{state && (
				// In the place of the words that will come, or between lines: it moves nothing, nor does its end
				<div className={classes("flex items-center", text ? "-my-1.5" : "h-[1.4375rem]")}>
					<Progress label={state} percent={typeof progress === "number" ? progress * 100 : null} />
				</div>
			)}
			{text && (
				<p dir="auto" className="line-clamp-3 font-page text-[0.9375rem]/[1.4375rem] wrap-anywhere">
					{text}
				</p>
			)}
			<footer>
				{(!isPending || recording.has_audio === 1) && ( // an hour's sound takes a moment to be stored
					<RecordingPlayer recording={recording} className="min-w-36 grow" />
				)}
				<JobButton recording={recording} job={job} hasSpeakers={hasSpeakers} />
				{!isPending && brewButton}
				{!isPending && (
					// Its place is kept: the others would move below a pointer that is on its way to one of them
					<Button size="sm" look="quiet" className={job && "invisible"} onClick={onMove}>
						{t("notes.recordings.move")}
					</Button>
				)}
			</footer>
		</article>
	);
}

/** What the main process and engines say in fixed words is told in the user's language. */
function describeFailure({ error_code, error_message: message }: TranscriptionItem, t: TFunction) {
	if (error_code === NO_SPEECH_CODE || message === NO_SPEECH_MESSAGE) return t("dictation.noSpeech.title");
	if (message === "Interrupted") return t("notes.recordings.interrupted");
	return message && (buildModelErrorMessage({ message }) ?? message);
}

/** Transcribes a recording anew, or gives that up. */
function JobButton(props: Pick<RecordingCardProps, "recording" | "job" | "hasSpeakers">) {
	const { recording, job, hasSpeakers } = props;
	const { t } = useTranslation();
	const jobs = useTranscriptionJobs();
	/** Until it has ended, which may take a while after it was told to. */
	const [cancelledId, setCancelledId] = useState<number>();
	const [isAsking, setIsAsking] = useState(false);
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	if (!recording.has_audio || recording.status === "processing") return null;
	if (job) {
		const isCancelling = job.id === cancelledId;
		const cancel = async () => {
			setCancelledId(job.id);
			if (!(await jobs.cancel(job.id))) setCancelledId(undefined);
		};
		return (
			<Button size="sm" look="quiet" isBusy={isCancelling} onClick={() => void cancel()}>
				{t(isCancelling ? "notes.recordings.cancelling" : "notes.recordings.cancel")}
			</Button>
		);
	}
	const retranscribe = async () => {
		setIsAsking(true);
		await jobs.retranscribe(recording.id);
		setIsAsking(false);
	};
	const confirmText = t("notes.recordings.retranscribe");
	const ask = () =>
		showConfirmDialog({
			title: t("notes.recordings.keepsTranscript.title"),
			description: t("notes.recordings.keepsTranscript.description"),
			confirmText,
			onConfirm: () => void retranscribe(),
		});
	return (
		<>
			<Button
				size="sm"
				look={recording.status === "failed" ? "plain" : "quiet"}
				isBusy={isAsking}
				onClick={() => (hasSpeakers ? ask() : void retranscribe())}
			>
				{confirmText}
			</Button>
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
		</>
	);
}
