import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { getActiveNoteIdValue } from "#renderer/notes/notesStore.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";

/** Says where words went that were dictated into another note than the open one. */
export function useDictationNotices(): void {
	const { t } = useTranslation();
	const { toast } = useToast();
	useEffect(
		() =>
			bridge.onDictationSpeakerComplete(({ noteId, noteTitle }) => {
				if (!noteId || noteId === getActiveNoteIdValue()) return;
				const title = noteTitle || t("dictationNotePicker.untitled");
				toast({
					title: t("notes.dictation.addedToOtherNote", { title }),
					variant: "success",
					duration: 5000,
				});
			}),
		[t, toast],
	);
}
