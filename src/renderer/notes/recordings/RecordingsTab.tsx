/*
 * Lists a note's recordings as cards, with one more row for lines that belong to none of them, and
 * lets recordings be selected, summarized, moved and opened. The recordings come from the page,
 * the transcript lines from a hook on the note and the running jobs from the shared job store;
 * they are joined by recording id. Local state keeps ids rather than recordings, and what the
 * transcript dialog shows is worked out from them at each render, so it follows a list that
 * changes. Until the recordings have been read, only a loading line is drawn.
 */
import { X } from "lucide-react";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { BrewRecordingsButton, RecordingBrewButton } from "#renderer/brews/BrewRecordingsButton.tsx";
import { summarizeRecording } from "#renderer/brews/summarize.ts";
import { useNoteLines } from "#renderer/notes/transcript/useNoteLines.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { FloatingBar } from "#renderer/ui/FloatingBar.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { useKeptFocus } from "#renderer/ui/List.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ActionItem, NoteItem, TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { readRecording } from "#utils/brews/input/readRecording.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { noSelection, toggleSelected } from "#utils/notes/selectRange.ts";
import { MoveRecordingsDialog } from "./MoveRecordingsDialog.tsx";
import { RecordingCard } from "./RecordingCard.tsx";
import { RecordingTranscriptDialog } from "./RecordingTranscriptDialog.tsx";
import { useLatestTranscriptionJobs } from "./transcriptionJobStore.ts";

export interface RecordingsTabProps {
	note: NoteItem;
	/** From `useNoteRecordings`, which the page needs as well to know whether there are any. */
	recordings: readonly TranscriptionItem[] | null;
}
/**
 * Takes the place of a recording's id in openId; those are numbers, so the string can't clash with
 * one.
 */
const DICTATION = "dictation";
/**
 * A line without a speaker counts by its source, so microphone and system sound still make two
 * voices.
 */
const speakerOf = ({ speaker, source }: TranscriptSegment) => speaker ?? source;
/**
 * How many cards are drawn at first, and how many are added each time the end of the list comes
 * into view.
 */
const CARDS_AT_ONCE = 10;

/** A note's recordings, and the words that were dictated into it without one. It scrolls with the page. */
export function RecordingsTab({ note, recordings }: RecordingsTabProps) {
	const { t } = useTranslation();
	// The key remounts everything for another note, so the selection, the opened transcript and
	// the number of drawn cards don't carry over.
	if (recordings) return <Recordings key={note.id} note={note} recordings={recordings} />;
	return (
		<p className="cluster animate-[appear_0.2s_0.2s_backwards] text-muted" role="status">
			<Spinner />
			{t("notes.recordings.loading")}
		</p>
	);
}

/**
 * The intersection takes null out of the type of the recordings, which RecordingsTab has ruled out
 * by then.
 */
type RecordingsProps = RecordingsTabProps & { recordings: readonly TranscriptionItem[] };
function Recordings({ note, recordings }: RecordingsProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const section = useRef<HTMLElement>(null);
	const keepFocus = useKeptFocus(section);
	const lines = useNoteLines(note, recordings);
	const jobs = useLatestTranscriptionJobs();
	const [selection, select] = useState(noSelection);
	const [openId, setOpenId] = useState<number | typeof DICTATION>();
	const [movingIds, setMovingIds] = useState<readonly number[]>([]);

	// The ids as the list shows them, which a range selection needs to tell what lies between two
	// cards.
	const order = recordings.map(({ id }) => id);
	// Only ids still in the list count. A recording that was moved away or deleted may leave its
	// id in the selection, yet the bar goes once no listed recording is selected.
	const selectedIds = order.filter((id) => selection.ids.has(id));
	const isSelecting = selectedIds.length > 0;
	// Escape is heard on the window, and only while something is selected, so it works wherever
	// the focus is unless a handler stops it on its way up.
	useEffect(() => {
		if (!isSelecting) return;
		const clearByEscape = ({ key }: KeyboardEvent) => key === "Escape" && select(noSelection);
		window.addEventListener("keydown", clearByEscape);
		return () => window.removeEventListener("keydown", clearByEscape);
	}, [isSelecting]);

	const dictated = useMemo(() => {
		// The type admits undefined only so that lines without an id can be looked up; it is never
		// put in. Lines without an id and lines of an unlisted recording therefore both count as
		// dictated: with recordings 1 and 2, a line of 3 stays and a line of 2 is dropped.
		const known = new Set<number | undefined>(recordings.map(({ id }) => id));
		return lines.lines.filter(({ transcriptionId }) => !known.has(transcriptionId));
	}, [recordings, lines.lines]);
	// Also a conversation that was transcribed while it ran.
	const isConversation = dictated.some(({ source }) => source === "system");
	const dictatedTitle = t("notes.editor.transcript");
	// Looked up at each render: once the opened recording leaves the list this is null, and the
	// dialog closes without onClose being called.
	const opened = recordings.find(({ id }) => id === openId) ?? null;
	// Dictation is asked for first, since no recording is ever found under its name. Null or
	// undefined lines can't arise here: each source filters the note's lines, at worst down to an
	// empty list.
	const source =
		openId === DICTATION
			? { title: dictatedTitle, recording: null, lines: dictated }
			: opened && {
					title: t("notes.recordings.transcriptDialog.title"),
					recording: opened,
					lines: lines.lines.filter(({ transcriptionId }) => transcriptionId === openId),
				};
	// With 25 recordings this goes from 10 to 20 to 30. At 30 the marker at the end is no longer
	// drawn, and only then may the row of dictated lines appear, so it stays last.
	const [drawn, setDrawn] = useState(CARDS_AT_ONCE);
	// React calls this with the marker when it mounts and runs the returned function when it goes.
	// The callback must stay the same between renders, or the observer would be rebuilt at each.
	// The marker's key is the number drawn, so each step mounts a new one; if that is still in
	// view, its first observation adds the next ten, where an old one would report no change.
	const drawMoreWhenSeen = useCallback((end: HTMLElement | null) => {
		if (!end) return;
		const observer = new IntersectionObserver(([entry]) => {
			if (entry?.isIntersecting) setDrawn((before) => before + CARDS_AT_ONCE);
		});
		observer.observe(end);
		return () => observer.disconnect();
	}, []);
	// What there is to summarize in a recording; brewSelected skips those where this is falsy.
	const saidIn = (recording: TranscriptionItem) => readRecording(recording, lines.lines);
	// Lines of other recordings vanish as empty arrays, and the set drops repeats: voices A, A and
	// B leave two, which is true, while A and A leave one, which is false.
	const hasSpeakers = (id: number): boolean =>
		new Set(lines.lines.flatMap((line) => (line.transcriptionId === id ? speakerOf(line) : []))).size > 1;
	// Nobody waits for the result, so the toast of brewSelected tells what was started, not what
	// has succeeded.
	const brew = (recording: TranscriptionItem, action: ActionItem) =>
		inBackground(logger, "A recording's summary", summarizeRecording(note, recording, action, lines.lines));
	const brewSelected = (action: ActionItem) => {
		// Filtered from the list instead of read from the selection, which keeps the list's order
		// and leaves out ids that are no longer in it.
		const chosen = recordings.filter(({ id }) => selection.ids.has(id));
		const spoken = chosen.filter((recording) => saidIn(recording));
		for (const recording of spoken.toReversed()) brew(recording, action); // the newest summary is of the newest one
		select(noSelection);
		// With three chosen, one of them without words, two are queued and one is skipped, and the
		// toast has a line for each number.
		const [queued, skipped] = [spoken.length, chosen.length - spoken.length];
		toast({
			title:
				queued === 1
					? t("notes.recordings.bulk.brewQueuedOne")
					: t("notes.recordings.bulk.brewQueuedMany", { count: queued }),
			description:
				skipped > 0
					? t(`notes.recordings.bulk.brewSkipped${skipped === 1 ? "One" : "Many"}`, { count: skipped })
					: undefined,
		});
	};
	// The job store covers the recordings of all notes, so only jobs whose recording is in this
	// list are counted.
	const running = recordings.filter(({ id }) => jobs.has(id)).length;
	return (
		<section
			ref={section}
			aria-label={t("notes.recordings.sectionTitle")}
			className="grid gap-2.5"
			{...keepFocus}
		>
			{/* As high as each other: nothing moves away from the pointer. */}
			{isSelecting ? (
				<FloatingBar
					label={t("notes.recordings.bulk.selected", { count: selectedIds.length })}
					className="sticky top-0 z-1 min-h-9 shadow-sm before:absolute before:inset-x-0 before:-top-3.25 before:h-3 before:bg-surface"
				>
					<BrewRecordingsButton attachedActionId={note.attached_action_id} onBrew={brewSelected} />
					<Button size="sm" onClick={() => setMovingIds(selectedIds)}>
						{t("notes.recordings.move")}
					</Button>
					<IconButton icon={X} label={t("notes.recordings.bulk.clear")} onClick={() => select(noSelection)} />
				</FloatingBar>
			) : (
				<div className="flex min-h-9 items-center justify-between gap-3">
					<h3 className="font-semibold">{t("notes.recordings.sectionTitle")}</h3>
					{running > 0 && (
						<p className="muted small cluster gap-1.5" role="status">
							<Spinner />
							{t("notes.recordings.inProgress", { count: running })}
						</p>
					)}
				</div>
			)}
			{recordings.length === 0 && dictated.length === 0 && (
				<p className="text-muted">{t("notes.recordings.empty")}</p>
			)}
			{recordings.slice(0, drawn).map((recording) => (
				<RecordingCard
					key={recording.id}
					recording={recording}
					job={jobs.get(recording.id)}
					hasSpeakers={recording.status !== "failed" && hasSpeakers(recording.id)}
					isSelected={selection.ids.has(recording.id)}
					isSelecting={isSelecting}
					onSelect={(isRange) => select((before) => toggleSelected(before, recording.id, order, isRange))}
					onOpen={() => setOpenId(recording.id)}
					onMove={() => setMovingIds([recording.id])}
					brewButton={
						<RecordingBrewButton
							note={note}
							recording={recording}
							hasText={Boolean(recording.text.trim())}
							isTranscribing={jobs.has(recording.id)}
							onBrew={(action) => brew(recording, action)}
						/>
					}
				/>
			))}
			{drawn < recordings.length && <div key={drawn} ref={drawMoreWhenSeen} />}
			{drawn >= recordings.length && dictated.length > 0 && (
				<article className="card recording gap-0.5! border-dashed! bg-transparent!">
					<button
						type="button"
						className="item-cover"
						aria-label={`${t("notes.recordings.openTranscript")}: ${dictatedTitle}`}
						onClick={() => setOpenId(DICTATION)}
					/>
					<b className="font-semibold">{dictatedTitle}</b>
					<span className="text-sm text-muted">
						{t(`notes.recordings.dictationRow.${isConversation ? "conversation" : "description"}`)}
					</span>
				</article>
			)}
			<RecordingTranscriptDialog
				noteId={note.id}
				note={lines}
				source={source}
				onClose={() => setOpenId(undefined)}
			/>
			<MoveRecordingsDialog
				noteId={note.id}
				ids={movingIds}
				onTried={() => select(noSelection)}
				onClose={() => setMovingIds([])}
			/>
		</section>
	);
}
