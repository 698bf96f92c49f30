import "#renderer/panel/frame.css";
import "./taskManager.css";
import { ListChecks, Plus, X } from "lucide-react";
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
	return (
		<FrameDialog
			isOpen={open}
			onClose={onClose}
			title={t("notes.veskTasks.manageTitle")}
			className="task-manager"
		>
			<VeskTaskPanes onPreview={onPreview} />
			<div className="absolute top-3 end-3">
				<BareIconButton icon={X} label={t("windowControls.close")} onClick={onClose} />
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

function VeskTaskPanes({ onPreview, isNarrow = false }: { onPreview?: PreviewTask; isNarrow?: boolean }) {
	const { t } = useTranslation();
	const manager = useVeskTaskManager(onPreview);
	const { draft, preview } = manager;
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	const askToDelete = (action: ActionItem) =>
		inBackground(logger, "Deleting a VeskTask", async () => {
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
			<VeskTaskList manager={manager} onDelete={askToDelete} isNarrow={isNarrow} />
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
