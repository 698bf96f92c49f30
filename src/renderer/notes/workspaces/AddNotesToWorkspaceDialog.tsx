/*
 * Offers the notes that aren't in the target workspace yet, grouped by day, and moves the chosen
 * ones there. The notes are read once when the dialog mounts; typing narrows that list through the
 * search store, and the choice is kept apart from both. Adding updates all chosen notes side by
 * side. If one fails, the dialog stays open with a message; otherwise it closes and the target
 * workspace is shown.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { foundNotes } from "#renderer/notes/foundNotes.ts";
import { showWorkspace } from "#renderer/notes/notesStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Checkbox } from "#renderer/ui/Checkbox.tsx";
import { createSearch } from "#renderer/ui/createSearch.ts";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { formatHistoryDayLabel } from "#renderer/ui/dateFormatting.ts";
import { SearchField } from "#renderer/ui/Field.tsx";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ListedNote } from "#types/store.ts";
import { groupBy } from "#utils/lib/groupBy.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

const MAX_OFFERED = 500;
const SEARCH_PAUSE_MS = 100;

interface AddNotesProps {
	targetWorkspaceId: number;
	onClose: () => void;
}
/** Fills a workspace with notes of others. */
export function AddNotesToWorkspaceDialog({ targetWorkspaceId, onClose }: AddNotesProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	// Null until the notes have been read, which shows the skeleton; an empty list shows a text
	// instead.
	const [offered, setOffered] = useState<ListedNote[] | null>(null);
	const [hasFailed, setHasFailed] = useState(false);
	// Made in the initializer, so one search store lasts as long as the dialog; one made at each
	// render would lose the query.
	const [searchStore] = useState(() =>
		createSearch({ find: (text) => bridge.searchNotes(text), pauseMs: SEARCH_PAUSE_MS }),
	);
	const search = useStore(searchStore);
	// Holds ids whether or not the search shows them now: a note chosen before the query changed
	// is still counted on the button and moved.
	const [chosen, setChosen] = useState<ReadonlySet<number>>(new Set());
	const [isAdding, setIsAdding] = useState(false);
	useEffect(() => {
		inBackground(logger, "Reading the notes to add", async () => {
			try {
				const notes = await bridge.getNotes(null, MAX_OFFERED, null);
				setOffered(notes);
			} catch (error) {
				// The flag swaps the skeleton for the alert; throwing again passes the error on to
				// the background runner.
				setHasFailed(true);
				throw error;
			}
		});
	}, []);

	const { query } = search;
	// Stays null while nothing has been read. A query of mere spaces leaves the whole list, and
	// notes already in the target are left out either way.
	const found = useMemo(
		() =>
			offered &&
			(query.trim() ? foundNotes(offered, search) : offered).filter(
				({ folder_id }) => folder_id !== targetWorkspaceId,
			),
		[offered, query, search, targetWorkspaceId],
	);
	const days = groupBy(found ?? [], ({ updated_at }) => formatHistoryDayLabel(updated_at, t));
	const toggle = (id: number) => {
		// A new set, since React skips a state that is the same object. Deleting tells whether the
		// id was there: with 4 and 7 chosen, toggling 7 leaves 4, and toggling 9 adds it.
		const next = new Set(chosen);
		if (!next.delete(id)) next.add(id);
		setChosen(next);
	};
	const add = async () => {
		setIsAdding(true);
		const move = (id: number) => settle(bridge.updateNote(id, { folder_id: targetWorkspaceId }));
		// There is no undo across notes: if one of three moves is refused, the other two stay
		// moved. The choice stays as well, so pressing again sends all three.
		const answers = await Promise.all([...chosen].map(move));
		setIsAdding(false);
		// Only the first failure is told, however many there are.
		const failure = answers.find(({ success }) => !success);
		if (failure) {
			toast({ title: t("notes.editor.saveFailed"), description: failure.error, variant: "destructive" });
			return;
		}
		// Closing comes first, so the dialog doesn't stand there while the workspace loads.
		onClose();
		await showWorkspace(targetWorkspaceId);
	};
	return (
		<FrameDialog
			isOpen
			onClose={onClose}
			title={t("notes.addToWorkspace.title")}
			className="flex w-104 flex-col overflow-hidden rounded-xl bg-raised shadow-lg"
		>
			<div className="p-3">
				<SearchField
					size="md"
					placeholder={t("notes.addToWorkspace.searchPlaceholder")}
					value={query}
					onChange={search.search}
				/>
			</div>
			<div className="scroll h-90 min-h-0 px-2">
				{!found && !hasFailed && <Skeleton rows={6} />}
				{hasFailed && (
					<p className="muted small p-2" role="alert">
						{t("notes.list.couldNotLoad")}
					</p>
				)}
				{found?.length === 0 && (
					<p className="muted small p-2">
						{t(`notes.addToWorkspace.${query ? "noResults" : "noNotesAvailable"}`)}
					</p>
				)}
				{[...days].map(([day, notes]) => (
					<section key={day} aria-label={day}>
						<h3 className="menu-label">{day}</h3>
						{notes.map(({ id, title }) => (
							<label key={id} className="menu-item">
								<Checkbox checked={chosen.has(id)} onChange={() => toggle(id)} />
								<span className="truncate">{title || t("notes.list.untitled")}</span>
							</label>
						))}
					</section>
				))}
			</div>
			<footer className="flex justify-end gap-2 border-t border-border p-3">
				<Button onClick={onClose}>{t("common.cancel")}</Button>
				<Button
					look="primary"
					disabled={chosen.size === 0}
					isBusy={isAdding}
					onClick={() => inBackground(logger, "Adding notes to a workspace", add)}
				>
					{t("notes.addToWorkspace.addCount", { count: chosen.size })}
				</Button>
			</footer>
		</FrameDialog>
	);
}
