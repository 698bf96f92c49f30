/*
 * Shows in the status bar whether a note is being saved, is saved or couldn't be, as the save
 * status store tells it. A failure also brings a toast with the likeliest reason found by asking
 * the bridge about the disks.
 */
import { CircleAlert } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { useNoteSaveStatus } from "#renderer/editor/noteSaveStatusStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";

/** Whether the last words are stored. A screen reader would talk of each save into the next words: it hears of a failure, by its notice. */
export function SaveStatus() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { saving, savedAt, failed } = useNoteSaveStatus();
	useEffect(() => {
		if (!failed) return;
		const tell = async () => {
			// A question that fails counts as "no", so the toast still comes, with the general
			// text. If both have an answer, the full disk is the one named.
			const full = await bridge.getFullDisk().catch(() => null);
			const readOnly = await bridge.getReadOnlyDisk().catch(() => null);
			const reason = full
				? t("notes.editor.saveFailedDiskFull", { disk: full })
				: readOnly && t("notes.editor.saveFailedReadOnly", { disk: readOnly });
			toast({
				title: t("notes.editor.saveFailed"),
				description: reason || t("notes.editor.saveFailedBody"),
				variant: "destructive",
				duration: 8000,
			});
		};
		// Runs when `failed` turns true, not at each render; a failure that merely lasts brings no
		// second toast unless `t` or `toast` changes.
		void tell();
	}, [failed, toast, t]);
	return (
		<span className="ms-auto flex items-center gap-1.5 px-2 whitespace-nowrap">
			{saving && (
				<>
					<span className="spinner size-3!" aria-hidden="true" />
					{t("notes.editor.saving")}
				</>
			)}
			{failed && (
				<span className="flex items-center gap-1.5 text-destructive">
					<Icon of={CircleAlert} size="sm" />
					{t("statusBar.saveFailed")}
				</span>
			)}
			{!saving && !failed && savedAt !== null && t("statusBar.saved")}
		</span>
	);
}
