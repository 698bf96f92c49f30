/*
 * Shows the running downloads, transcriptions and summaries as one button with a common progress
 * bar, and as rows in the popover behind it. The rows come from the store of createActivityQueue,
 * which is fed by events of the main process while this component is mounted. Stopping goes the
 * other way: a row's button calls the bridge, and the row disappears once the store hears that the
 * work has ended.
 */
import { Pause, X } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { useNotes } from "#renderer/notes/notesStore.ts";
import { IconButton } from "#renderer/ui/Button.tsx";
import { Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import type { Outcome } from "#types/result.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import { settle } from "#utils/lib/settle.ts";
import { createActivityQueue, fractionOf, overallFraction } from "./activityQueue.ts";

/**
 * One queue for the module, so its lists outlive a remount; the events are followed only between
 * mount and unmount.
 */
const queue = createActivityQueue(bridge);

/** Nothing while nothing runs. */
export function ActivityQueue() {
	const { t } = useTranslation();
	const activity = useStore(queue.store);
	const notes = useNotes();
	// Hands back the function that removes the listeners, which React runs on unmount.
	useEffect(() => queue.listen(), []);
	const { downloads, jobs, brews } = activity;
	const groups = [downloads, jobs, brews].filter((group) => group.length > 0);
	// Has to come after the hooks: the component still listens while it shows nothing, or the
	// first job would never be noticed.
	if (groups.length === 0) return null;

	const count = downloads.length + jobs.length + brews.length;
	// Two downloads alone give the downloading text with count 2; one download and one
	// transcription give the general text, also with count 2.
	const label = t(
		groups.length > 1
			? "statusBar.queueTasks"
			: downloads.length > 0
				? "statusBar.queueDownloading"
				: jobs.length > 0
					? "statusBar.queueTranscribing"
					: "statusBar.queueSummarising",
		{ count },
	);
	// Falls back for a missing note and, through ||, for an empty title as well.
	const titleOf = (noteId: number | null) =>
		notes.find(({ id }) => id === noteId)?.title || t("statusBar.queueUntitled");
	// Headings are needed only to tell several groups apart; with a single one this yields false,
	// which React doesn't render.
	const heading = (text: string) => groups.length > 1 && <div className="menu-label">{text}</div>;
	// Between 0 and 1, or null while no row knows its share. Progress takes percent, hence the
	// factor 100 below: 0.125 becomes 12.5.
	const fraction = overallFraction(activity);
	return (
		<>
			<span className="sep" />
			<Popover
				label={t("statusBar.queueTitle")}
				side="top"
				className="w-80 p-2"
				trigger={
					<button type="button" title={t("statusBar.queueOpenTitle")}>
						<Spinner className="size-3" />
						{label}
						<Progress label={label} percent={fraction === null ? null : fraction * 100} />
					</button>
				}
			>
				<b className="block px-1 pb-1">{t("statusBar.queueTitle")}</b>
				{downloads.length > 0 && heading(t("statusBar.queueGroupDownloads"))}
				{downloads.map((job) => (
					<Row
						key={job.id}
						title={[t(`statusBar.download.kind.${job.kind}`), job.modelId].filter(Boolean).join(" · ")}
						state={
							job.totalBytes
								? `${formatBytes(job.receivedBytes)} / ${formatBytes(job.totalBytes)}`
								: t("statusBar.queuePreparing")
						}
						fraction={fractionOf.download(job)}
						action={
							<StopButton
								icon={Pause}
								label={t("statusBar.downloadPause")}
								stop={() => bridge.cancelDownloadJob?.(job.id)}
							/>
						}
					/>
				))}
				{jobs.length > 0 && heading(t("statusBar.queueGroupTranscription"))}
				{jobs.map((job) => {
					// Null also for a total of 1, see share in activityQueue.ts; such a job reads
					// as preparing, not as 0/1.
					const done = fractionOf.job(job);
					// Labelling speakers has a text of its own in place of the counts, and neither
					// a bar nor a stop button.
					const isLabelling = job.kind === "diarize";
					const counted =
						done === null ? t("statusBar.queuePreparing") : `${job.progress_current}/${job.progress_total}`;
					return (
						<Row
							key={job.id}
							title={titleOf(job.note_id)}
							state={
								isLabelling
									? t("statusBar.queueLabelingSpeakers")
									: job.status === "queued"
										? t("statusBar.queueQueued")
										: counted
							}
							fraction={job.status === "processing" && !isLabelling ? done : undefined}
							action={
								!isLabelling && (
									<StopButton
										icon={X}
										label={t("statusBar.queueCancel")}
										stop={() => bridge.cancelTranscriptionJob?.(job.id)}
									/>
								)
							}
						/>
					);
				})}
				{brews.length > 0 && heading(t("statusBar.queueGroupSummaries"))}
				{brews.map((brew) => (
					<Row
						key={brew.noteId}
						title={titleOf(brew.noteId)}
						state={
							brew.status === "queued" ? t("statusBar.queueQueued") : t("statusBar.queueSummarisingItem")
						}
						fraction={brew.status === "processing" ? fractionOf.brew(brew) : undefined}
					/>
				))}
			</Popover>
		</>
	);
}

interface RowProps {
	title: string;
	state: string;
	/** Null: running, nobody knows how far. Undefined: no bar. */
	fraction: number | null | undefined;
	action?: ReactNode;
}
/**
 * Tests for undefined and not for falsiness, so that 0 draws an empty bar and null one without a
 * known share.
 */
const Row = ({ title, state, fraction, action }: RowProps) => (
	<div className="grid gap-1 px-1 py-1.5">
		<div className="flex items-center gap-2">
			<span className="truncate grow">{title}</span>
			<span className="num muted small">{state}</span>
			{action}
		</div>
		{fraction !== undefined && <Progress label={title} percent={fraction === null ? null : fraction * 100} />}
	</div>
);

interface StopButtonProps {
	/**
	 * Any lucide icon fits, as they share the type of X.
	 */
	icon: typeof X;
	label: string;
	/**
	 * Undefined where the bridge doesn't have the method, because the callers use an optional
	 * call.
	 */
	stop: () => Promise<Outcome> | undefined;
}
/** Stays busy after a success: the row goes when the work has ended. */
function StopButton({ icon, label, stop }: StopButtonProps) {
	const [isStopping, setIsStopping] = useState(false);
	const press = async () => {
		// Set before the request goes out, so a second press can't send it again.
		setIsStopping(true);
		const request = stop();
		// Nothing to call, or no success: the work goes on, so the button becomes usable again.
		if (!request || !(await settle(request)).success) setIsStopping(false);
	};
	return <IconButton icon={icon} label={label} disabled={isStopping} onClick={() => void press()} />;
}
