import { useTranslation } from "react-i18next";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";

export interface RecordingsTabProps {
	note: Pick<NoteItem, "id" | "transcript">;
	/** From `useNoteRecordings`, which the page needs as well to know whether there are any. */
	recordings: readonly TranscriptionItem[] | null;
}
/** A note's recordings, and the words that were dictated into it without one. It scrolls with the page. */
export function RecordingsTab({ recordings }: RecordingsTabProps) {
	const { t } = useTranslation();
	return (
		<section aria-label={t("notes.recordings.sectionTitle")}>
			{recordings?.map(({ id, text }) => (
				<p key={id}>{text}</p>
			))}
		</section>
	);
}
