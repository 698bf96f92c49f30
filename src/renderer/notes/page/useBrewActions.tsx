import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { SubnoteOffer } from "#renderer/brews/SubnoteButton.tsx";
import { listFolds } from "#renderer/notes/list/listFolds.ts";
import { setActiveNoteId, useNotes } from "#renderer/notes/notesStore.ts";
import { changeNote } from "#renderer/notes/openNote.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { NoteBrew, NoteItem } from "#types/store.ts";
import { addBrewText } from "#utils/brews/brewChipMarkdown.ts";
import { prepareBrewForNoteBody } from "#utils/brews/brewOutputSafety.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { headingText } from "#utils/notes/headingText.ts";
import { canCreateChild } from "#utils/notes/noteTree.ts";

const NOTICE_MS = 6000;

/** What becomes of a note's summaries: words of the note, or notes below it. */
export function useBrewActions({ id: noteId }: Pick<NoteItem, "id">) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const timeOf = useRecordingTime();
	const notes = useNotes();
	const subnoteByBrewId = useMemo(
		() =>
			new Map(
				notes.flatMap((note) =>
					note.parent_note_id === noteId && note.source_brew_id !== null ? [[note.source_brew_id, note]] : [],
				),
			),
		[notes, noteId],
	);
	const tellIfAdjusted = (changes: readonly string[]) => {
		if (changes.length === 0) return;
		const title = t("notes.brews.reformattedTitle");
		toast({ title, description: t("notes.brews.reformattedBody"), duration: NOTICE_MS });
	};

	const titleOf = (brew: NoteBrew) =>
		`${brew.action_name || t("notes.brews.untitledBrew")} — ${timeOf(brew.created_at)}`;

	const onAddToNotes = (brew: NoteBrew) =>
		inBackground(logger, "Adding a summary to its note", async () => {
			const { text, changes } = prepareBrewForNoteBody(brew.content);
			const block = `## ${titleOf(brew)}\n\n${text}`;
			const add = ({ content }: NoteItem) => ({ content: addBrewText(content, brew.id, block) });
			await changeNote(noteId, add, { isEdit: true });
			toast({ title: t("notes.brews.addedToNotes"), duration: NOTICE_MS });
			tellIfAdjusted(changes);
		});
	const onAddAsSubnote = (brew: NoteBrew) =>
		inBackground(logger, "Making a sub note of a summary", async () => {
			const { text, changes } = prepareBrewForNoteBody(brew.content);
			const heading = /^\s*#{1,2}\s+(.+)$/m.exec(brew.content)?.[1] ?? "";
			const title = headingText(heading) || titleOf(brew);
			const made = await bridge.createSubnote(noteId, { title, content: text, sourceBrewId: brew.id });
			if (!made.success) {
				toast({
					title: t("notes.tree.nestFailed.title"),
					description: t(`notes.tree.nestFailed.${made.reason}`),
					variant: "destructive",
				});
				return;
			}
			listFolds.unfoldParent(noteId);
			toast({
				title: t("notes.brews.subnoteCreated"),
				description: title,
				duration: NOTICE_MS,
				action: (
					<Button size="sm" onClick={() => setActiveNoteId(made.note.id)}>
						{t("notes.brews.openSubnote")}
					</Button>
				),
			});
			tellIfAdjusted(changes);
		});
	const verdict = canCreateChild(notes, noteId);
	const subnote: SubnoteOffer = {
		onAddAsSubnote,
		subnoteAllowed: verdict.ok || verdict.reason !== "depth", // one that isn't listed is the store's to judge
		subnoteByBrewId,
		onOpenSubnote: (id) => setActiveNoteId(id),
	};
	return { onAddToNotes, subnote };
}
