/*
 * Shows the task list beside the editor, either in a dialog or in a card of the settings. Both
 * wrap the same panes, which hold the state from useVeskTaskManager along with the confirm and
 * preview dialogs. Opening another task, starting one from the list and closing the dialog all
 * pass through `askToDiscard`, so a changed draft is not lost without a yes. The list gets a
 * guarded copy of the manager for this, and the dialog reaches the question through a ref.
 */
import "#renderer/windows/frame.css";
import "./taskManager.css";
import { ListChecks, Plus, X } from "lucide-react";
import { type Ref, useImperativeHandle, useRef } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { BrewPreviewDialog } from "#renderer/brews/BrewPreviewDialog.tsx";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { ConfirmDialog, FrameDialog } from "#renderer/ui/Dialog.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { ActionItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { type PreviewTask, useVeskTaskManager } from "./useVeskTaskManager.ts";
import { VeskTaskEditor } from "./VeskTaskEditor.tsx";
import { VeskTaskList } from "./VeskTaskList.tsx";
import { getActionDisplayName } from "./veskTaskStore.ts";

interface ActionManagerDialogProps {
	open: boolean;
	onClose: () => void;
	/** Runs a task on the open note; without it there is nothing to try it on. */
	onPreview?: PreviewTask;
}
/** Where the user keeps the tasks that summaries are made with. */
export function ActionManagerDialog({ open, onClose, onPreview }: ActionManagerDialogProps) {
	const { t } = useTranslation();
	// Filled by the panes, since they know whether the draft has changed and the dialog doesn't.
	const leave = useRef<Leave>(null);
	// Only hands over `onClose`; the panes decide whether it runs now, after a yes, or not at all.
	// While no panes are mounted the ref is null and nothing happens.
	const close = () => leave.current?.(onClose);
	return (
		<FrameDialog
			isOpen={open}
			onClose={close}
			title={t("notes.veskTasks.manageTitle")}
			className="task-manager"
		>
			<VeskTaskPanes onPreview={onPreview} leave={leave} />
			<div className="absolute top-3 end-3">
				<BareIconButton icon={X} label={t("windowControls.close")} onClick={close} />
			</div>
		</FrameDialog>
	);
}

/** The same in a card of the settings. */
export const EmbeddedVeskTasks = () => (
	<div className="task-manager is-embedded">
		<VeskTaskPanes isNarrow />
	</div>
);

/** Goes on at once, or after a yes where something would be lost. */
type Leave = (go: () => void) => void;
interface VeskTaskPanesProps {
	onPreview?: PreviewTask;
	isNarrow?: boolean;
	/** For whoever closes what is around them. */
	leave?: Ref<Leave>;
}
function VeskTaskPanes({ onPreview, isNarrow = false, leave }: VeskTaskPanesProps) {
	const { t } = useTranslation();
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	const manager = useVeskTaskManager(onPreview);
	const { draft, preview } = manager;
	// An unchanged draft lets `go` run at once. Otherwise `go` waits in the confirm dialog, and
	// whoever declines stays where they were with the draft as it is.
	const askToDiscard: Leave = (go) => {
		if (!manager.hasChanged) return go();
		showConfirmDialog({
			title: t("notes.veskTasks.discardTitle"),
			description: t("notes.veskTasks.discardDescription"),
			confirmText: t("notes.veskTasks.discard"),
			cancelText: t("notes.veskTasks.keepEditing"),
			variant: "destructive",
			// The old draft is dropped before `go`, which may open another one; the other way
			// round, `discard` would meet the new draft.
			onConfirm: () => {
				manager.discard();
				go();
			},
		});
	};
	// Without a dependency list the ref is set again after each render, so closing goes by the
	// current `hasChanged` and not by that of an earlier render.
	useImperativeHandle(leave, () => askToDiscard);
	const guarded = {
		...manager,
		// A click on the task that is already open does nothing, so its edits are neither
		// questioned nor reset. A new draft has the id null, so choosing a stored task does ask if
		// something was typed.
		select: (action: ActionItem) => action.id !== draft?.id && askToDiscard(() => manager.select(action)),
		startNew: () => askToDiscard(manager.startNew),
	};
	const askToDelete = (action: ActionItem) =>
		inBackground(logger, "Deleting a VeskTask", async () => {
			// Counted before the question because its text depends on it: 0 takes the plain
			// description, 2 takes the one ending in `WithNotes` with 2 filled in. If counting
			// fails, no question appears and nothing is deleted.
			const count = await bridge.countNotesUsingAction(action.id);
			showConfirmDialog({
				title: t("notes.veskTasks.deleteConfirmTitle", { name: getActionDisplayName(action) }),
				description: t(`notes.veskTasks.deleteConfirmDescription${count > 0 ? "WithNotes" : ""}`, { count }),
				confirmText: t("notes.context.delete"),
				variant: "destructive",
				onConfirm: () => void manager.remove(action.id),
			});
		});
	return (
		<>
			<VeskTaskList manager={guarded} onDelete={askToDelete} isNarrow={isNarrow} />
			<div className={classes("sheet", isNarrow && "bg-raised!")}>
				{draft ? (
					<VeskTaskEditor manager={manager} draft={draft} />
				) : (
					<EmptyState
						className="h-full"
						icon={ListChecks}
						title={t("notes.veskTasks.emptyEditorTitle")}
						description={t("notes.veskTasks.emptyEditorDescription")}
						action={
							<Button size="sm" icon={Plus} onClick={manager.startNew}>
								{t("notes.veskTasks.addAction")}
							</Button>
						}
					/>
				)}
			</div>
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
			<BrewPreviewDialog open={preview !== null} brew={preview} onClose={manager.closePreview} />
		</>
	);
}
