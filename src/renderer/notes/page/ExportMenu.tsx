import { Share2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { flushBrewEdits } from "#renderer/brews/noteBrews.ts";
import { noteSaveStatusStore } from "#renderer/editor/noteSaveStatusStore.ts";
import { usePush, useSendTargets } from "#renderer/integrations/usePush.ts";
import { flushPendingSaves } from "#renderer/notes/openNote.ts";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Menu, MenuItem, MenuLabel, MenuLine } from "#renderer/ui/Menu.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useViewRequest } from "#renderer/windows/panelStore.ts";
import type { Outcome } from "#types/result.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

const NOTE_FORMATS = [
	["md", "asMarkdown"],
	["txt", "asPlainText"],
] as const;
const TRANSCRIPT_FORMATS = [
	["txt", "asTranscriptText"],
	["srt", "asSubtitles"],
	["md", "asTranscriptMarkdown"],
	["json", "asJson"],
] as const;

export function ExportMenu({ noteId, hasTranscript }: { noteId: number; hasTranscript: boolean }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const push = usePush();
	const sendTargets = useSendTargets();
	const save = (request: () => Promise<Outcome>) =>
		inBackground(logger, "An export", async () => {
			await Promise.all([flushPendingSaves(), flushBrewEdits()]); // what is exported is what is stored
			if (noteSaveStatusStore.getState().failed) {
				toast({ title: t("notes.editor.saveFailed"), variant: "destructive" });
				return;
			}
			const { success, error: detail } = await settle(request());
			if (success) toast({ title: t("notes.editor.exported"), variant: "success" });
			if (detail === t("notes.editor.nothingToExport")) toast({ title: detail });
			else if (detail) toast({ title: t("notes.editor.exportFailed"), detail, variant: "destructive" });
		});
	const exportNote = (format: "md" | "txt") => save(() => bridge.exportNote(noteId, format));
	const exportTranscript = (format: "txt" | "srt" | "md" | "json") =>
		save(() => bridge.exportTranscript(noteId, format));
	useViewRequest("export-note", () => exportNote("md"));
	useViewRequest("export-transcript", () => exportTranscript("txt"));
	return (
		<Menu
			label={t("notes.editor.export")}
			align="end"
			trigger={<IconButton icon={Share2} label={t("notes.editor.export")} />}
		>
			{NOTE_FORMATS.map(([format, text]) => (
				<MenuItem key={format} onSelect={() => exportNote(format)}>
					{t(`notes.editor.${text}`)}
				</MenuItem>
			))}
			{sendTargets.length > 0 && <MenuLine />}
			{sendTargets.map((target) => (
				<MenuItem
					key={target.slug}
					onSelect={() => inBackground(logger, "Sending a note", push(target, { kind: "note", id: noteId }))}
				>
					{t("integrations.common.sendTo", { name: target.label })}
				</MenuItem>
			))}
			{hasTranscript && (
				<>
					<MenuLine />
					<MenuLabel>{t("notes.editor.transcript")}</MenuLabel>
					{TRANSCRIPT_FORMATS.map(([format, text]) => (
						<MenuItem key={format} onSelect={() => exportTranscript(format)}>
							{t(`notes.editor.${text}`)}
						</MenuItem>
					))}
				</>
			)}
		</Menu>
	);
}
