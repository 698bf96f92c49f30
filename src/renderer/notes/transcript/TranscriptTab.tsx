import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { NoteItem } from "#types/store.ts";
import { parseParticipants } from "#utils/transcript/participants.ts";
import { EditableTranscript } from "./EditableTranscript.tsx";
import { useNoteLines } from "./useNoteLines.ts";

export interface TranscriptTabProps {
	note: Pick<NoteItem, "id" | "transcript" | "participants">;
}
/** Everything that was said into a note. It scrolls by itself and fills what is left of the page, with its gutter. */
export function TranscriptTab({ note }: TranscriptTabProps) {
	const { t } = useTranslation();
	const lines = useNoteLines(note);
	const { participants } = note;
	const attendees = useMemo(
		() => parseParticipants(participants).map(({ displayName, email }) => ({ name: displayName, email })),
		[participants],
	);
	if (lines.lines.length === 0) {
		return <p className="muted px-(--gutter) py-3">{t("notes.editor.conversationWillAppear")}</p>;
	}
	return (
		<EditableTranscript
			noteId={note.id}
			note={lines}
			shown={lines.lines}
			attendees={attendees}
			className="grow pb-20"
			listClassName="px-(--gutter) py-3"
		/>
	);
}
