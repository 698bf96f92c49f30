/*
 * Shows totals, recent notes, model usage and the state of the local services on one page. One
 * hook supplies the statistics and the service health together with the loading and failure flags,
 * and the main component hands each section its part. The sections accept missing data and then
 * show zeros or an empty message, so a failed load still gives a complete page under an error
 * banner. Navigation is left to the caller through the note callbacks. Only the services section
 * has state of its own, for being open or closed.
 */
import "#renderer/ui/rows.css";
import "#renderer/ui/skeleton.css";
import {
	Activity,
	Captions,
	ChartColumn,
	ChevronRight,
	CircleAlert,
	Mic,
	NotebookText,
	RefreshCw,
} from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { serviceOf } from "#renderer/notes/recordings/useRecordingFacts.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge, Dot } from "#renderer/ui/Marks.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { useRelativeAge } from "#renderer/ui/relativeAge.ts";
import { View } from "#renderer/ui/View.tsx";
import type { DashboardRecentNote, DashboardStats, ServiceHealth } from "#types/activity.ts";
import { formatDurationShort } from "#utils/activity/formatDurationShort.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import { useHealth } from "./useHealth.ts";

interface HealthDashboardProps {
	/** Above the title. */
	back?: ReactNode;
	onNoteSelect: (noteId: number) => void;
	/**
	 * Without it the link to all notes isn't shown.
	 */
	onViewAllNotes?: () => void;
}
/** How much was recorded, by which models, and which services run. */
export function HealthDashboard({ back, onNoteSelect, onViewAllNotes }: HealthDashboardProps) {
	const { t } = useTranslation();
	const { services, stats, isLoading, hasFailed, refresh } = useHealth();
	// Only a load with nothing to show yet gets the skeleton. During a later refresh `stats` is
	// still there, so the old figures stay visible and just the button looks busy. If the first
	// load fails, loading has ended, and the page below appears with its banner.
	if (isLoading && !stats) {
		return (
			<View back={back} title={t("dashboard.title")}>
				<span className="skeleton block h-54! animate-[appear_0.2s_0.15s_backwards] rounded-lg!" />
			</View>
		);
	}
	return (
		<View
			back={back}
			title={t("dashboard.title")}
			description={t("dashboard.subtitle")}
			end={
				<Button size="sm" icon={RefreshCw} isBusy={isLoading} onClick={refresh}>
					{isLoading ? t("controlPanel.healthDashboard.refreshing") : t("common.refresh")}
				</Button>
			}
		>
			{hasFailed && (
				<Banner icon={CircleAlert} tone="danger" className="mb-4">
					{t("controlPanel.healthDashboard.error")}
				</Banner>
			)}
			<div className="panel grid grid-cols-3 divide-x divide-border">
				<Figure icon={Mic} value={stats?.summary.totalMinutesRecorded} of={t("dashboard.minutesRecorded")} />
				<Figure icon={NotebookText} value={stats?.summary.totalNotes} of={t("dashboard.notesCreated")} />
				<Figure
					icon={Captions}
					value={stats?.summary.totalTranscriptions}
					of={t("dashboard.transcriptionCount")}
				/>
			</div>
			<div className="mt-6 grid grid-cols-[repeat(auto-fit,minmax(min(20rem,100%),1fr))] gap-6">
				<RecentNotes
					notes={stats?.recentNotes ?? []}
					onNoteSelect={onNoteSelect}
					onViewAllNotes={onViewAllNotes}
				/>
				<ModelUsage stats={stats} />
			</div>
			<Services health={services} />
		</View>
	);
}

/** In the language of the windows. */
function useCount() {
	const { i18n } = useTranslation();
	// The default turns a missing value into 0, so callers can pass optional statistics straight
	// in. In English 12345 reads "12,345".
	return (value = 0) => value.toLocaleString(i18n.language);
}

/**
 * `typeof Mic` merely borrows the type that the icon components share; other icons fit as well.
 * The value is undefined until there are statistics and is then shown as 0.
 */
function Figure({ icon, value, of }: { icon: typeof Mic; value: number | undefined; of: string }) {
	const count = useCount();
	return (
		<div className="flex min-w-0 items-center gap-3.5 px-4 py-3.5 max-sm:flex-col max-sm:items-start max-sm:gap-1">
			<Icon of={icon} size="lg" className="text-muted" />
			<span className="min-w-0">
				<b className="num block text-2xl font-semibold">{count(value)}</b>
				<span className="muted small block wrap-anywhere">{of}</span>
			</span>
		</div>
	);
}

/**
 * The values are endings of translation keys: "meeting" leads to `dashboard.noteTypeMeeting`. A
 * type that isn't listed gets "Personal" where the badge is built, so a new kind of note needs an
 * entry here and a matching translation.
 */
const noteTypes: Record<string, "Meeting" | "Upload"> = { meeting: "Meeting", upload: "Upload" };

/**
 * Taken from the dashboard's own props, so the callback types can't drift apart.
 */
interface RecentNotesProps extends Pick<HealthDashboardProps, "onNoteSelect" | "onViewAllNotes"> {
	notes: DashboardRecentNote[];
}
/**
 * The link to all notes needs both a callback and at least one note. A note with an empty title is
 * listed under a fallback name, and choosing a row passes on just its id.
 */
function RecentNotes({ notes, onNoteSelect, onViewAllNotes }: RecentNotesProps) {
	const { t } = useTranslation();
	const ageOf = useRelativeAge();
	return (
		<section className="grid min-w-0 grid-rows-[auto_1fr]">
			<div className="section-head cluster">
				<Icon of={NotebookText} />
				<h3 className="grow">{t("dashboard.recentNotes")}</h3>
				{onViewAllNotes && notes.length > 0 && (
					<LinkButton onClick={onViewAllNotes}>{t("dashboard.viewAllNotes")}</LinkButton>
				)}
			</div>
			<div className="panel overflow-hidden">
				{notes.map((note) => (
					<button
						key={note.id}
						type="button"
						className="flex min-h-12.5 w-full cursor-pointer items-center gap-4 border-t border-border px-4 py-1.5 text-start -outline-offset-2 first:border-0 hover:bg-hover"
						onClick={() => onNoteSelect(note.id)}
					>
						<span className="grow">
							<span className="block truncate" title={note.title}>
								{note.title || t("dashboard.untitledNote")}
							</span>
							<span className="muted small num">{ageOf(note.updated_at)}</span>
						</span>
						<Badge>{t(`dashboard.noteType${noteTypes[note.note_type] ?? "Personal"}`)}</Badge>
					</button>
				))}
				{notes.length === 0 && <Nothing>{t("dashboard.noRecentNotes")}</Nothing>}
			</div>
		</section>
	);
}

/**
 * Shared by the notes and the model panel, whose minimum height keeps an empty panel from
 * collapsing to a line of text.
 */
const Nothing = ({ children }: { children: ReactNode }) => (
	<p className="muted grid min-h-20 place-items-center">{children}</p>
);

/**
 * Rows are keyed by provider and model together, because two providers may offer a model of the
 * same name; each pair then has its own row and count. The totals below the table are shown even
 * when no model has been used.
 */
function ModelUsage({ stats }: { stats: DashboardStats | null }) {
	const { t, i18n } = useTranslation();
	const count = useCount();
	// Before there are statistics the empty object keeps the destructuring from failing.
	// `downloadedModels` may then stay undefined, which `count` shows as 0, while `storageBytes`
	// needs its default for the comparison further down. Zero bytes are written out directly and
	// don't go through `formatBytes`.
	const { storageBytes = 0, downloadedModels } = stats?.summary ?? {};
	const models = stats?.modelUsage ?? [];
	return (
		<section className="grid min-w-0 grid-rows-[auto_1fr]">
			<div className="section-head cluster">
				<Icon of={ChartColumn} />
				<h3>{t("dashboard.modelUsage")}</h3>
			</div>
			<div className="panel grid grid-rows-[1fr_auto]">
				{models.length > 0 ? (
					<table className="num w-full self-start [&_:is(th,td)]:pe-4 [&_:is(th,td):first-child]:ps-4">
						<thead className="text-xs whitespace-nowrap text-faint">
							<tr className="[&>th]:py-2 [&>th]:font-semibold">
								<th className="w-full text-start">{t("dashboard.model")}</th>
								<th className="text-end">{t("dashboard.uses")}</th>
								<th className="text-end">{t("dashboard.duration")}</th>
							</tr>
						</thead>
						<tbody>
							{models.map(({ provider, model, count: uses, totalDurationMs }) => (
								<tr key={`${provider}/${model}`} className="border-t border-border [&>td]:py-1.5">
									<td className="max-w-0">
										<span className="block truncate" title={model}>
											{model}
										</span>
										<span className="muted small">{serviceOf({ provider }, t)}</span>
									</td>
									<td className="text-end">{count(uses)}</td>
									<td className="text-end whitespace-nowrap">{formatDurationShort(totalDurationMs)}</td>
								</tr>
							))}
						</tbody>
					</table>
				) : (
					<Nothing>{t("dashboard.noModelUsage")}</Nothing>
				)}
				<dl className="small grid gap-1 border-t border-border px-4 py-2.5">
					<Total name={t("dashboard.modelsDownloaded")}>{count(downloadedModels)}</Total>
					<Total name={t("dashboard.storageUsed")}>
						{storageBytes > 0 ? formatBytes(storageBytes, 2, i18n.language) : "0 B"}
					</Total>
				</dl>
			</div>
		</section>
	);
}

/**
 * Must stand inside a `dl`, where HTML allows a `div` around each pair of term and value.
 */
const Total = ({ name, children }: { name: string; children: ReactNode }) => (
	<div className="flex justify-between gap-4">
		<dt className="muted">{name}</dt>
		<dd className="num font-semibold">{children}</dd>
	</div>
);

/** Closed at first: it is for those who look for a fault. */
function Services({ health }: { health: ServiceHealth | null }) {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	const box = useRef<HTMLDivElement>(null);
	// Effects run after React has updated the page, so the list is already there and the box has
	// its full height when it is scrolled to. "nearest" moves the page as little as possible, and
	// not at all if the box is fully visible. Closing scrolls nothing.
	useEffect(() => {
		if (isOpen) box.current?.scrollIntoView({ block: "nearest" }); // it stands at the end of the page
	}, [isOpen]);
	// Without health data each of these is undefined. The list is rendered only once `health`
	// exists, so the fallback just keeps this line from failing until then.
	const { whisper, parakeet, llama, qdrant, ffmpeg, gpu } = health ?? {};
	// Each row holds a name, whether it runs, and an optional detail. The name also completes the
	// translation key `dashboard.services.…`, so a new row needs a translation. Leaving
	// "microphone" out of the type stops it from being listed here. A falsy detail is not
	// rendered, and an undefined state counts as stopped. For the graphics card CUDA wins: with
	// both present the detail is "CUDA", with Vulkan alone it is "Vulkan", and with neither the
	// row shows as stopped.
	const services: [
		name: Exclude<keyof ServiceHealth, "microphone">,
		isRunning: boolean | undefined,
		detail?: string | false | null,
	][] = [
		["whisper", whisper?.running],
		["parakeet", parakeet?.running, parakeet?.model],
		["llama", llama?.running, llama?.model && t("common.active")],
		["qdrant", qdrant?.running],
		["ffmpeg", ffmpeg?.available],
		["gpu", gpu?.cuda || gpu?.vulkan, gpu?.cuda ? "CUDA" : gpu?.vulkan && "Vulkan"],
	];
	return (
		<div className="panel mt-6" ref={box}>
			<button
				type="button"
				className="flex min-h-11 w-full cursor-pointer items-center gap-2 rounded-lg px-3.5 text-start font-semibold -outline-offset-2 hover:bg-hover"
				aria-expanded={isOpen}
				onClick={() => setIsOpen(!isOpen)}
			>
				<Icon
					of={ChevronRight}
					size="sm"
					className={classes("text-muted transition-[rotate]", isOpen && "rotate-90")}
				/>
				<Icon of={Activity} className="text-muted" />
				{t("dashboard.systemHealthToggle")}
			</button>
			{isOpen && health && (
				<ul>
					{services.map(([name, isRunning, detail]) => (
						<li key={name} className="flex min-h-10 items-center gap-4 border-t border-border px-4 py-1.5">
							<Dot tone={isRunning ? "success" : "plain"} />
							<span className="grow truncate">
								{t(`dashboard.services.${name}`)}
								{detail && <span className="muted small ms-1.5">{detail}</span>}
							</span>
							<Badge tone={isRunning ? "success" : "outline"}>
								{t(isRunning ? "dashboard.running" : "dashboard.stopped")}
							</Badge>
						</li>
					))}
				</ul>
			)}
		</div>
	);
}
