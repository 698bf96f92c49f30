import "./notePage.css";
import { CalendarDays, Share2 } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { useViewRequest } from "#renderer/panel/panelStore.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { Outcome } from "#types/result.ts";
import type { NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";
import { NoteText } from "./NoteText.tsx";
import { NoteTranscript } from "./NoteTranscript.tsx";

interface NotePageProps {
	noteId: number;
	/** From the list; a note outside its page is fetched. */
	listed: NoteItem | undefined;
	/** For a note just made: a key pressed next must not press "New note" again. */
	takesFocus: boolean;
}
const focus = (element: HTMLElement | null) => element?.focus();

export function NotePage({ noteId, listed, takesFocus }: NotePageProps) {
	const { t, i18n } = useTranslation();
	const note = useNote(noteId, listed);
	const [chosenPane, setPane] = useState<"notes" | "transcript" | null>(null);
	const transcript = note?.transcript;
	const segments = useMemo(() => existingSegmentsFromNoteTranscript(transcript), [transcript]);
	if (!note) return null;
	const created = parseStoreTime(note.created_at);
	const date = (style: Intl.DateTimeFormatOptions) =>
		new Intl.DateTimeFormat(i18n.language, style).format(created);
	const isEmpty = note.content.trim() === "";
	// Dictated words stand in the transcript: without a text beside them they are what the note is about.
	const pane = segments.length > 0 ? (chosenPane ?? (isEmpty ? "transcript" : "notes")) : "notes";
	return (
		<div className="page min-h-0 grow">
			<header className="page-head">
				<h1 className="note-title truncate" title={note.title}>
					{note.title || t("notes.list.untitledNote")}
				</h1>
				<div className="cluster">
					<span
						className="muted small cluster me-1 gap-1.5"
						title={date({ dateStyle: "medium", timeStyle: "short" })}
					>
						<Icon of={CalendarDays} size="sm" />
						{date({ month: "short", day: "numeric" })}
					</span>
					<span className="grow" />
					{segments.length > 0 && (
						<Segmented
							kind="tabs"
							label={t("notes.editor.notes")}
							value={pane}
							onChange={setPane}
							segments={[
								{ value: "notes", label: t("notes.editor.notes") },
								{ value: "transcript", label: t("notes.editor.transcript") },
							]}
						/>
					)}
					<ExportMenu noteId={noteId} hasTranscript={segments.length > 0} />
				</div>
			</header>
			<article
				ref={takesFocus ? focus : undefined}
				className="page-body scroll"
				tabIndex={0}
				aria-label={t("notes.editor.notesBody")}
			>
				{pane === "transcript" && <NoteTranscript segments={segments} />}
				{pane === "notes" &&
					(isEmpty ? <HowToBegin noteId={noteId} /> : <NoteText markdown={note.content} />)}
			</article>
		</div>
	);
}

function HowToBegin({ noteId }: { noteId: number }) {
	const { t } = useTranslation();
	const { hotkey } = useHotkey();
	const isTarget = useSettingsStore(
		(state) => state.dictationDestination === "note" && state.dictationTargetNoteId === noteId,
	);
	const title = `${t("controlPanel.history.press")} ${formatHotkeyLabel(hotkey)} ${t("controlPanel.history.toStart")}`;
	return <EmptyState title={title} description={isTarget && t("notes.empty.dictateHere")} />;
}

function useNote(noteId: number, listed: NoteItem | undefined): NoteItem | null {
	const [fetched, setFetched] = useState<NoteItem | null>(null);
	const isListed = listed !== undefined;
	useEffect(() => {
		if (isListed) return;
		let isGone = false;
		const adopt = (note: NoteItem | null | undefined) => {
			if (!isGone && note?.id === noteId) setFetched(note);
		};
		inBackground(logger, "Fetching a note", async () => adopt(await bridge.getNote(noteId)));
		const stop = bridge.onNoteUpdated(adopt);
		return () => {
			isGone = true;
			stop();
		};
	}, [noteId, isListed]);
	return listed ?? (fetched?.id === noteId ? fetched : null);
}

function ExportMenu({ noteId, hasTranscript }: { noteId: number; hasTranscript: boolean }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const save = async (request: Promise<Outcome> | undefined) => {
		const saved = request && (await settle(request));
		if (saved?.error)
			toast({ title: t("notes.editor.export"), description: saved.error, variant: "destructive" });
	};
	const start = (request: () => Promise<Outcome> | undefined) =>
		inBackground(logger, "An export", () => save(request()));
	const entry = (label: string, request: () => Promise<Outcome> | undefined) => (
		<MenuItem onSelect={() => start(request)}>{label}</MenuItem>
	);
	useViewRequest("export-note", () => start(() => bridge.exportNote(noteId, "md")));
	useViewRequest("export-transcript", () => start(() => bridge.exportTranscript(noteId, "txt")));
	return (
		<Menu
			label={t("notes.editor.export")}
			align="end"
			trigger={<IconButton icon={Share2} label={t("notes.editor.export")} />}
		>
			{entry(t("notes.editor.asMarkdown"), () => bridge.exportNote(noteId, "md"))}
			{entry(t("notes.editor.asPlainText"), () => bridge.exportNote(noteId, "txt"))}
			{hasTranscript && (
				<>
					<MenuLine />
					{entry(t("notes.editor.asTranscriptText"), () => bridge.exportTranscript(noteId, "txt"))}
					{entry(t("notes.editor.asSubtitles"), () => bridge.exportTranscript(noteId, "srt"))}
				</>
			)}
		</Menu>
	);
}
