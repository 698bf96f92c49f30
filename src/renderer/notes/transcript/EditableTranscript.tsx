/*
 * Shows some of a note's lines and lets their speakers be named and selected lines be deleted. The
 * speaker hook works on all lines of the note and saves through the note, while the view draws
 * only the shown ones; the selected ids connect the two. Work that can fail runs through one
 * helper, which logs the failure and shows a toast. While ids are selected, a bar offers what can
 * be done with them, and Escape clears them before it reaches anything around the transcript.
 */
import { type KeyboardEvent, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { summarizeAnew } from "#renderer/brews/summarize.ts";
import { useTranscriptSpeakerActions } from "#renderer/notes/useTranscriptSpeakerActions.ts";
import { classes } from "#renderer/ui/classes.ts";
import { useKeptFocus } from "#renderer/ui/List.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Person } from "#utils/transcript/findNames.ts";
import { withRecordingIds } from "#utils/transcript/noteTranscript.ts";
import { SpeakerSelectionBar } from "./SpeakerSelectionBar.tsx";
import {
	TranscriptConversationView,
	type TranscriptConversationViewProps,
} from "./TranscriptConversationView.tsx";
import type { NoteLines } from "./useNoteLines.ts";

/**
 * These pass through to the view untouched, as the rest of the props.
 */
type ViewProps = Pick<
	TranscriptConversationViewProps,
	"live" | "runningSince" | "onSeekToElapsed" | "followsEnd" | "startsAtEnd" | "end"
>;
interface EditableTranscriptProps extends ViewProps {
	noteId: number;
	/** All lines of the note: what is written replaces the transcript. */
	note: NoteLines;
	/** Those to be seen. */
	shown: readonly TranscriptSegment[];
	/** Those that the lines come from. */
	recordings?: readonly TranscriptionItem[];
	attendees?: readonly Person[];
	className?: string;
	/** The room around the lines, which scrolls along. On their left it is at least 1.5 rem wide, for what selects them. */
	listClassName: string;
}
/**
 * Shared constants keep the defaults identical between renders; a new empty array each time would
 * make the memo for people useless.
 */
const nobody: readonly Person[] = [];
const none: readonly TranscriptionItem[] = [];

/** Lines whose speakers can be named, and that can be deleted. It needs a height of its own. */
export function EditableTranscript(props: EditableTranscriptProps) {
	const {
		noteId,
		note,
		shown,
		recordings = none,
		attendees = nobody,
		className,
		listClassName,
		...view
	} = props;
	const { t } = useTranslation();
	const { toast } = useToast();
	// This takes the note's full list, not the shown lines: saving replaces the whole transcript,
	// so a shorter list would lose every line that isn't shown.
	const speakers = useTranscriptSpeakerActions({ noteId, segments: note.lines, persistSegments: note.save });
	const { knownSpeakers, selectedSegmentIds } = speakers;
	const people = useMemo(
		() => ({ attendees, speakers: knownSpeakers.map(({ display_name: name }) => ({ name })) }),
		[attendees, knownSpeakers],
	);
	// Takes work that has already begun and catches its failure, which is why the callers below
	// can drop the promise with void.
	const save = async (work: Promise<void>) => {
		try {
			await work;
		} catch (error) {
			logger.warn("A transcript could not be changed", { error: errorMessage(error) }, "notes");
			toast({ title: t("notes.editor.saveFailed"), variant: "destructive" });
		}
	};
	// The order matters: the summary is made anew only once the lines are gone. If deleting fails,
	// that step isn't reached and save reports the failure. The new summary isn't waited for.
	const deleteSelected = async () => {
		await speakers.handleDeleteSelected();
		inBackground(logger, "A summary without deleted lines", summarizeAnew(noteId));
	};
	const hasSound = () => {
		// Holds the ids of recordings with audio. If 4 has audio and 5 has none, a selection of
		// lines from 5 alone has no sound, and one more line from 4 gives it some. Undefined is
		// only in the type, so a line without a recording never matches.
		const sounds = new Set<number | undefined>(
			recordings.flatMap(({ id, has_audio }) => (has_audio ? id : [])),
		);
		// Searches all lines of the note, because the selection is kept by line id and not by what
		// is shown.
		return withRecordingIds(note.lines, recordings).some(
			({ id, transcriptionId }) => selectedSegmentIds.has(id) && sounds.has(transcriptionId),
		);
	};
	const frame = useRef<HTMLDivElement>(null);
	const keepFocus = useKeptFocus(frame);
	const clearByEscape = (event: KeyboardEvent<HTMLElement>) => {
		// React passes events up the component tree, even out of portals, so an Escape from a
		// popover drawn elsewhere in the page arrives here too. Its target isn't inside this
		// element, and the selection then stays.
		const isHere = event.currentTarget.contains(event.target as Node);
		if (event.key !== "Escape" || !isHere || selectedSegmentIds.size === 0) return;
		event.stopPropagation(); // the next one closes what is around it
		speakers.handleClearSelection();
	};
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of what stands in it
		<div
			ref={frame}
			className={classes("flex min-h-0 flex-col", className)}
			onKeyDown={clearByEscape}
			{...keepFocus}
		>
			<TranscriptConversationView
				{...view}
				segments={shown}
				recordings={recordings}
				people={people}
				speakerMappings={speakers.speakerMappings}
				selectedSegmentIds={selectedSegmentIds}
				onToggleSelect={speakers.handleToggleSelect}
				onMapSpeaker={(speaker, name) => void save(speakers.handleMapSpeaker(speaker, name))}
				onConfirmSuggestion={(speaker, name) => void save(speakers.handleConfirmSuggestion(speaker, name))}
				onDismissSuggestion={(speaker) => void save(speakers.handleDismissSuggestion(speaker))}
				className={classes("min-h-0 grow", listClassName)}
			/>
			{selectedSegmentIds.size > 0 && (
				<SpeakerSelectionBar
					count={selectedSegmentIds.size}
					hasSound={hasSound()}
					people={people}
					onClear={speakers.handleClearSelection}
					onAssignName={(name) => void save(speakers.handleBulkAssignName(name))}
					onDeleteSelected={() => void save(deleteSelected())}
				/>
			)}
		</div>
	);
}
