import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { deliverEdits } from "#renderer/editor/editorSession.ts";
import { NoteDraft } from "#renderer/editor/noteDraft.ts";
import { markNoteEdited, markNoteSaveFailed, setNoteSaving } from "#renderer/editor/noteSaveStatusStore.ts";
import { onSaveWords } from "#renderer/editor/writtenTexts.ts";
import type { NoteBrew } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { useBrewRefreshToken } from "./brews.ts";

type BrewRow = NoteBrew & { title: string };
/** The user's own words in summaries, until the store has the last ones. */
const drafts = new Map<number, NoteDraft<BrewRow>>();
/** Before anything that reads the stored summary. */
export async function flushBrewEdits(): Promise<void> {
	deliverEdits();
	await Promise.all(Array.from(drafts.values(), (draft) => draft.save()));
}
onPageLeft(() => void flushBrewEdits());
onSaveWords(flushBrewEdits);

function draftOf(brew: NoteBrew): NoteDraft<BrewRow> {
	const known = drafts.get(brew.id);
	if (known) return known;
	const draft = new NoteDraft<BrewRow>(
		{ ...brew, title: "" },
		{
			// One that was emptied keeps its last words: whoever wants it gone deletes it.
			updateNote: async (id, { content = "" }) =>
				content.trim() ? bridge.updateBrew(id, { content }) : { success: true },
			onSave: (edited, state, error) => {
				if (state === "failed") {
					logger.warn("Failed to save brew edit", { error }, "notes");
					markNoteSaveFailed();
				} else setNoteSaving(state === "saving");
				if (!edited.isStored) markNoteEdited();
				if (state === "gone") drafts.delete(brew.id);
			},
		},
	);
	drafts.set(brew.id, draft);
	return draft;
}
const asEdited = (brew: NoteBrew): NoteBrew => {
	const draft = drafts.get(brew.id);
	if (!draft) return brew;
	draft.receive({ ...brew, title: "" });
	return { ...brew, content: draft.note.content };
};
/** Behind a chip, whichever note has it. */
export const readBrew = async (id: number): Promise<NoteBrew | null> => {
	const brew = await bridge.getBrew(id);
	return brew && asEdited(brew);
};

/** A note's summaries, the newest first, with what is being typed into them. */
export function useNoteBrews(noteId: number) {
	const [brews, setBrews] = useState<readonly NoteBrew[]>([]);
	const token = useBrewRefreshToken(noteId);
	const [readToken, setReadToken] = useState<number>();
	// biome-ignore lint/correctness/useExhaustiveDependencies: there is a new one
	useEffect(() => {
		let isGone = false;
		const load = () =>
			inBackground(logger, "Reading a note's summaries", async () => {
				const read = await bridge.getBrewsForNote(noteId);
				if (isGone) return;
				setBrews(read.map(asEdited));
				setReadToken(token);
			});
		load();
		return joinStops([
			bridge.onNoteUpdated(({ id }) => id === noteId && load()),
			() => {
				isGone = true;
			},
		]);
	}, [noteId, token]);
	const edit = (brew: NoteBrew, content: string) => {
		draftOf(brew).edit({ content });
		markNoteEdited();
		setBrews((before) => before.map((one) => (one.id === brew.id ? { ...one, content } : one)));
	};
	const forget = (brewId: number) => {
		drafts.get(brewId)?.stop();
		drafts.delete(brewId);
		setBrews((before) => before.filter(({ id }) => id !== brewId));
	};
	/** False while the one that has just been made is missing. */
	const isCurrent = readToken === token;
	return { brews, isCurrent, edit, forget };
}
