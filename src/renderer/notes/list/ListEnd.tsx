/*
 * Picks what follows the rows by checking the search first, then the loading state of the notes,
 * then whether there are rows. A search therefore hides the skeleton and the failure message.
 * Creating, retrying and searching are left to the callbacks; the only state kept here is whether
 * the dialog for adding notes is open.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { NOTES_PAGE, useActiveWorkspaceId, useNotes, useNotesState } from "#renderer/notes/notesStore.ts";
import { AddNotesToWorkspaceDialog } from "#renderer/notes/workspaces/AddNotesToWorkspaceDialog.tsx";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";

interface ListEndProps {
	isEmpty: boolean;
	/**
	 * Null while nothing is searched for. "running" draws nothing even without rows, since results
	 * may still arrive; only "done" may say that there are none.
	 */
	search: "running" | "done" | null;
	onCreate: () => void;
	onRetry: () => void;
	onSearch: () => void;
}
/** What stands below the last note, or in place of all of them. */
export function ListEnd({ isEmpty, search, onCreate, onRetry, onSearch }: ListEndProps) {
	const { t } = useTranslation();
	const state = useNotesState();
	// Counts the notes of the store, not the rows, so those hidden below a folded parent count as
	// well. From NOTES_PAGE notes on, older ones may be absent from the list, and the search is
	// offered.
	const isFull = useNotes().length >= NOTES_PAGE;
	const workspaceId = useActiveWorkspaceId();
	const [isAdding, setIsAdding] = useState(false);
	if (search) {
		return isEmpty && search === "done" && <p className="muted small p-2">{t("commandSearch.noResults")}</p>;
	}
	if (state === "loading") return <Skeleton rows={6} />;
	if (state === "failed") {
		return (
			<div className="grid justify-items-start gap-2 p-2" role="alert">
				<p className="muted small">{t("notes.list.couldNotLoad")}</p>
				<Button size="sm" onClick={onRetry}>
					{t("notes.upload.retry")}
				</Button>
			</div>
		);
	}
	if (!isEmpty) {
		return (
			isFull && (
				<p className="p-2">
					<LinkButton onClick={onSearch}>{t("notes.list.searchOlder")}</LinkButton>
				</p>
			)
		);
	}
	// Reached only with no rows, no search and no loading or failure. Existing notes can be added
	// only to an open workspace: with a null id there is no target for the dialog.
	return (
		<div className="grid justify-items-start gap-2 p-2">
			<p className="muted small whitespace-pre-line">{t("notes.empty.listEmpty")}</p>
			<Button size="sm" icon={Plus} onClick={onCreate}>
				{t("notes.empty.createNote")}
			</Button>
			{workspaceId !== null && (
				<>
					<Button size="sm" look="quiet" onClick={() => setIsAdding(true)}>
						{t("notes.addToWorkspace.addExisting")}
					</Button>
					{isAdding && (
						<AddNotesToWorkspaceDialog targetWorkspaceId={workspaceId} onClose={() => setIsAdding(false)} />
					)}
				</>
			)}
		</div>
	);
}
