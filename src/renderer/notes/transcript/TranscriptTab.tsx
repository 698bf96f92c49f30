/*
 * Puts together what a note's transcript shows: the stored lines, the words still arriving, the
 * recordings and the state of a running call. It picks the source of the live lines by the mode of
 * the call and leaves them out once the note has them itself. All of this goes down to
 * EditableTranscript, or a hint takes its place while there is neither a stored nor a live line.
 * The pill for speakers and the status line stand above it and depend on the recording store and
 * the call.
 */
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useLiveWords } from "#renderer/meetings/liveWords.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { type LiveCall, useNoteLiveTranscript } from "#renderer/meetings/useLiveCall.ts";
import { useLiveCallStatusLine } from "#renderer/meetings/useLiveCallStatusLine.ts";
import { useNoteRecordings } from "#renderer/notes/recordings/useNoteRecordings.ts";
import { useNow } from "#renderer/ui/useNow.ts";
import type { LiveCallMeta } from "#types/liveCall.ts";
import type { NoteItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { beginningOf, type RecordedSound } from "#utils/transcript/elapsed.ts";
import { parseParticipants } from "#utils/transcript/participants.ts";
import { EditableTranscript } from "./EditableTranscript.tsx";
import { SpeakerPill } from "./SpeakerPill.tsx";
import { useNoteLines } from "./useNoteLines.ts";

export interface TranscriptTabProps {
	note: Pick<
		NoteItem,
		"id" | "transcript" | "participants" | "diarization_enabled" | "expected_speaker_count"
	>;
}
/** Everything that was said into a note, while more is being said. It scrolls by itself and fills what is left of the page, with its gutter. */
export function TranscriptTab({ note }: TranscriptTabProps) {
	const { t } = useTranslation();
	const lines = useNoteLines(note);
	const call = useNoteLiveTranscript(note.id);
	const words = useLiveWords(note.id);
	// Null becomes undefined, since a default parameter such as the one of unstored only steps in
	// for undefined.
	const recordings = useNoteRecordings(note.id) ?? undefined;
	// In interval mode the call's own segments are shown; in another mode, or without a call, the
	// live words are.
	const live = call?.meta.mode === "interval" ? unstored(call, lines.lines, recordings) : words;
	const startedAt = useMeetingRecordingStore((state) => state.startedAt);
	const isCall = useMeetingRecordingStore((state) => state.isSystemAudioRecorded);
	// The store knows of one recording for the whole window, so its note must be compared with the
	// one shown here.
	const isRecording = useMeetingRecordingStore(
		(state) => state.isRecording && state.recordingNoteId === note.id,
	);
	// True if the first line is from before this recording: 1000 against a startedAt of 5000.
	// Without lines, or with a first line that has no timestamp, startedAt is compared with itself
	// and the result is false.
	const hasOlderLines = (lines.lines[0]?.timestamp ?? startedAt) < startedAt;
	const { participants } = note;
	// Keeps the same array until the participants change, although the notes around them change
	// often while recording.
	const attendees = useMemo(
		() => parseParticipants(participants).map(({ displayName, email }) => ({ name: displayName, email })),
		[participants],
	);
	return (
		<div className="flex min-h-0 grow flex-col pt-3 [@media(height<560px)]:min-h-full">
			{isCall && <SpeakerPill key={startedAt} note={note} hasAttendees={attendees.length > 0} />}
			{(call || isRecording) && <LiveCallStatus meta={call?.meta} />}
			{lines.lines.length === 0 && live.length === 0 ? (
				<p className="muted px-(--gutter) py-3">{t("notes.editor.conversationWillAppear")}</p>
			) : (
				<EditableTranscript
					noteId={note.id}
					note={lines}
					shown={lines.lines}
					live={live}
					attendees={attendees}
					recordings={recordings}
					runningSince={call?.meta.startedAt ?? (isRecording ? startedAt : undefined)}
					followsEnd
					startsAtEnd={isRecording && hasOlderLines}
					className="grow pb-20"
					listClassName="px-(--gutter) py-3"
				/>
			)}
		</div>
	);
}

/** At the end of a recording the note has all of it, a moment before the call is over. What was dictated meanwhile says nothing. */
function unstored(
	{ meta, segments }: LiveCall,
	stored: readonly TranscriptSegment[],
	recordings: readonly RecordedSound[] = [],
) {
	// Recordings that begin more than 1000 after the call are taken for dictation. With a call
	// from 10000, one that begins at 10500 still counts as the call's, one at 12000 doesn't.
	const dictated = recordings
		.filter((sound) => beginningOf(sound) > meta.startedAt + 1000)
		.map(({ id }) => id);
	// A line without a timestamp counts as 0 and so as older than the call. A line with a recent
	// timestamp but no recording id isn't excluded as dictated.
	const isStored = stored.some(
		({ timestamp = 0, transcriptionId = 0 }) =>
			timestamp >= meta.startedAt && !dictated.includes(transcriptionId),
	);
	// Both conditions are needed. While the call still runs its segments stay, and while it
	// finishes they stay until the note has its lines; dropping them earlier would leave a gap,
	// and later would show them twice.
	return meta.status === "finishing" && isStored ? [] : segments;
}

/** Its line is there from the beginning: the words below don't move once it says something. */
function LiveCallStatus({ meta }: { meta: LiveCallMeta | undefined }) {
	const status = useLiveCallStatusLine(meta, useNow());
	// The no-break space gives the paragraph the height of a line while there is no status.
	return <p className="muted small num px-(--gutter) pt-3">{status || "\u00a0"}</p>;
}
