import { useCallback } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { updateNoteInStore } from "#renderer/notes/notesStore.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { listFolds } from "./listFolds.ts";

/** Places a note under another; null makes it a note of its own. The store decides, since this window may be behind. */
export function useNoteNesting(): (noteId: number, parentId: number | null) => void {
	const { t } = useTranslation();
	const { toast } = useToast();
	return useCallback(
		(noteId, parentId) =>
			inBackground(logger, "Nesting a note", async () => {
				const nested = await bridge.setNoteParent(noteId, parentId);
				if (!nested.success) {
					toast({
						title: t("notes.tree.nestFailed.title"),
						description: t(`notes.tree.nestFailed.${nested.reason}`),
						variant: "destructive",
					});
					return;
				}
				updateNoteInStore(nested.note);
				if (parentId !== null) listFolds.unfoldParent(parentId);
			}),
		[t, toast],
	);
}
