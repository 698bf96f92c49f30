import { Pause, X } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { stopBrew, useActiveBrews } from "#renderer/brews/brews.ts";
import { useDownloadJobs } from "#renderer/catalogue/useDownloadJobs.ts";
import { jobProgress, useActiveTranscriptionJobs } from "#renderer/notes/recordings/transcriptionJobStore.ts";
import { downloadName } from "#renderer/notices/workNotices.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { useNoteTitle } from "#renderer/windows/useNoteTitle.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { Outcome } from "#types/result.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { type ActiveBrew, brewFraction } from "#utils/brews/run/brewRuns.ts";
import { downloadFraction, formatDownloadCounter } from "#utils/catalogue/downloadProgress.ts";
import { settle } from "#utils/lib/settle.ts";
import { followTranscriptions, overallFraction } from "./activityQueue.ts";

/** Nothing while nothing runs. */
export function ActivityQueue() {
	const { t } = useTranslation();
	const brews = useActiveBrews();
	const jobs = useActiveTranscriptionJobs();
	useEffect(() => followTranscriptions(bridge), []);
	const downloads = useDownloadJobs();
	const groups = [
		{
			title: t("statusBar.queueGroupDownloads"),
			state: "statusBar.queueDownloading",
			rows: downloads.map((job) => <DownloadRow key={job.id} job={job} />),
		},
		{
			title: t("statusBar.queueGroupTranscription"),
			state: "statusBar.queueTranscribing",
			rows: jobs.map((job) => <TranscriptionRow key={job.id} job={job} />),
		},
		{
			title: t("statusBar.queueGroupSummaries"),
			state: "statusBar.queueSummarising",
			rows: brews.map((brew) => <BrewRow key={brew.key} brew={brew} />),
		},
	] as const;
	const shown = groups.filter(({ rows }) => rows.length > 0);
	const [first] = shown;
	if (!first) return null;

	const hasHeadings = shown.length > 1;
	const count = downloads.length + jobs.length + brews.length;
	const label = t(hasHeadings ? "statusBar.queueTasks" : first.state, { count });
	const fraction = overallFraction(jobs, brews, downloads);
	return (
		<>
			<span className="sep" />
			<Popover
				label={t("statusBar.queueTitle")}
				side="top"
				className="w-[380px] max-w-none p-1.5"
				trigger={
					<button type="button" className="shrink-0" title={t("statusBar.queueOpenTitle")}>
						<Spinner className="size-3" />
						{label}
						<Progress label={label} percent={fraction === null ? null : fraction * 100} />
					</button>
				}
			>
				<div className="menu-label">{t("statusBar.queueTitle")}</div>
				{shown.map((group) => (
					<section key={group.title} aria-label={group.title}>
						{hasHeadings && group !== first && <hr />}
						{hasHeadings && <div className="menu-label">{group.title}</div>}
						{group.rows}
					</section>
				))}
			</Popover>
		</>
	);
}

function DownloadRow({ job }: { job: DownloadJob }) {
	const { t, i18n } = useTranslation();
	const { receivedBytes, totalBytes } = job;
	return (
		<Row
			title={downloadName(job)}
			state={
				receivedBytes || totalBytes
					? formatDownloadCounter(job, i18n.language)
					: t("statusBar.queuePreparing")
			}
			fraction={downloadFraction(job)}
			action={
				<StopButton
					icon={Pause}
					label={t("statusBar.downloadPause")}
					stop={() => bridge.cancelDownloadJob(job.id)}
				/>
			}
		/>
	);
}

function TranscriptionRow({ job }: { job: TranscriptionJob }) {
	const { t } = useTranslation();
	const title = useNoteTitle(job.note_id) ?? t("statusBar.queueUntitled");
	const done = jobProgress(job);
	const isLabelling = job.kind === "diarize";
	// A recording that is being transcribed by whoever made it isn't the queue's to stop, unless that was cut short.
	const canStop = !isLabelling && (job.kind !== "initial" || job.attempts > 0);
	const isRunning = job.status === "processing";
	const counted =
		done === null ? t("statusBar.queuePreparing") : `${job.progress_current}/${job.progress_total}`;
	const state = isRunning ? counted : t("statusBar.queueQueued");
	return (
		<Row
			title={title}
			state={isLabelling ? t("statusBar.queueLabelingSpeakers") : state}
			fraction={isRunning && !isLabelling ? done : undefined}
			action={
				canStop && (
					<StopButton
						icon={X}
						label={t("statusBar.queueCancel")}
						stop={() => bridge.cancelTranscriptionJob(job.id)}
					/>
				)
			}
		/>
	);
}

function BrewRow({ brew }: { brew: ActiveBrew }) {
	const { t } = useTranslation();
	const title = useNoteTitle(brew.noteId) ?? t("statusBar.queueUntitled");
	const { chunkIndex, chunkTotal = 0, actionName } = brew;
	const isRunning = brew.status === "processing";
	const counted =
		chunkTotal > 1 && chunkIndex ? `${chunkIndex}/${chunkTotal}` : t("statusBar.queueSummarisingItem");
	return (
		<Row
			title={title}
			tip={actionName ?? undefined}
			state={isRunning ? counted : t("statusBar.queueQueued")}
			fraction={isRunning ? brewFraction(brew) : undefined}
			action={<StopButton icon={X} label={t("statusBar.queueCancel")} stop={() => stopBrew(brew)} />}
		/>
	);
}

interface RowProps {
	title: string;
	tip?: string;
	state: string;
	/** Null: running, nobody knows how far. Undefined: no bar. */
	fraction: number | null | undefined;
	action?: ReactNode;
}
const Row = ({ title, tip = title, state, fraction, action }: RowProps) => (
	<div className="grid gap-1 px-2 pt-1 pb-2">
		<div className="cluster small min-h-7">
			<span className="grow truncate" title={tip}>
				{title}
			</span>
			<span className="num text-faint">{state}</span>
			{action}
		</div>
		{fraction !== undefined && <Progress label={title} percent={fraction === null ? null : fraction * 100} />}
	</div>
);

interface StopButtonProps {
	icon: typeof X;
	label: string;
	stop: () => Promise<Outcome> | undefined;
}
/** Stays busy after a success: the row goes when the work has ended. */
function StopButton({ icon, label, stop }: StopButtonProps) {
	const [isStopping, setIsStopping] = useState(false);
	const press = async () => {
		setIsStopping(true);
		const request = stop();
		if (!request || !(await settle(request)).success) setIsStopping(false);
	};
	return (
		<Button
			size="sm"
			look="quiet"
			className="btn-icon"
			icon={icon}
			aria-label={label}
			title={label}
			isBusy={isStopping}
			onClick={() => void press()}
		/>
	);
}
