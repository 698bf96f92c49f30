/*
 * Shows one note: its title, date and export menu above either the editor or the transcript. Edits
 * of title and text go straight to the handlers of the open note, and an export waits for their
 * pending saves. The editor reports itself once it is ready, and until then whatever uses it has
 * to cope with null. The chosen pane and whether the note began empty last as long as the page is
 * mounted.
 */
import "./notePage.css";
import type { Editor } from "@tiptap/react";
import { CalendarDays, Share2 } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useViewRequest } from "#renderer/panel/panelStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { Outcome } from "#types/result.ts";
import type { NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { existingSegmentsFromNoteTranscript } from "#utils/transcript/storedTranscript.ts";
import { EditorToolbar } from "./editor/EditorToolbar.tsx";
import { RichTextEditor } from "./editor/RichTextEditor.tsx";
import { NoteTitle } from "./NoteTitle.tsx";
import { flushPendingSaves, onContentChange, onTitleChange } from "./openNote.ts";
import { TranscriptTab } from "./transcript/TranscriptTab.tsx";

interface NotePageProps {
	note: NoteItem;
	/** For a note just made: a key pressed next must not press "New note" again. */
	takesFocus: boolean;
}
export function NotePage({ note, takesFocus }: NotePageProps) {
	const { t, i18n } = useTranslation();
	const [editor, setEditor] = useState<Editor | null>(null);
	// Null until somebody picks a tab; so long the page decides by itself.
	const [chosenPane, setPane] = useState<"notes" | "transcript" | null>(null);
	const { transcript } = note;
	// Typing in the note renders the page again, but the transcript is parsed anew only when its
	// own text changes.
	const segments = useMemo(() => existingSegmentsFromNoteTranscript(transcript), [transcript]);
	// Dictated words stand in the transcript: without a text beside them they are what the note is about.
	const [wasEmpty] = useState(note.content.trim() === "");
	// Without segments there are no tabs, so the notes show whatever was chosen before. Otherwise
	// a choice wins, and then the state at mounting: a blank note with segments opens on its
	// transcript, and stays there when text is added later, because wasEmpty doesn't change.
	const pane = segments.length > 0 ? (chosenPane ?? (wasEmpty ? "transcript" : "notes")) : "notes";
	// The editor is still null on the first render. The effect runs again when it arrives, and
	// puts the cursor behind the last character.
	useEffect(() => {
		if (takesFocus) editor?.commands.focus("end");
	}, [editor, takesFocus]);

	const created = parseStoreTime(note.created_at);
	// One moment in two styles: the short one stands in the header, the full one with the time
	// appears on hovering. Both follow the language of the app, not that of the system.
	const date = (style: Intl.DateTimeFormatOptions) =>
		new Intl.DateTimeFormat(i18n.language, style).format(created);
	return (
		<div className="page min-h-0 grow">
			<header className="page-head">
				<NoteTitle title={note.title} onChange={onTitleChange} onEnter={() => editor?.commands.focus()} />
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
					<ExportMenu noteId={note.id} hasTranscript={segments.length > 0} />
				</div>
			</header>
			{pane === "notes" && <EditorToolbar editor={editor} className="note-tools" />}
			{pane === "transcript" && <TranscriptTab note={note} />}
			{pane === "notes" && (
				<article className="page-body scroll">
					<RichTextEditor
						value={note.content}
						onChange={onContentChange}
						placeholder={t("notes.editor.startWriting")}
						ariaLabel={t("notes.editor.notesBody")}
						onEditorReady={setEditor}
					/>
				</article>
			)}
		</div>
	);
}

/**
 * The entries hand over functions, not running requests, because nothing may be asked for before
 * the pending saves are through.
 */
function ExportMenu({ noteId, hasTranscript }: { noteId: number; hasTranscript: boolean }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const save = async (request: () => Promise<Outcome> | undefined) => {
		// The request names the note by its id and carries no text. What was typed last has to be
		// stored first, or the export could lack it. If this fails, no export is requested.
		await flushPendingSaves();
		// The request may give undefined instead of a promise; then there is nothing to wait for
		// and nothing to tell.
		const exported = request();
		const saved = exported && (await settle(exported));
		// Only an error is told. An export that succeeds ends without a notice here.
		if (saved?.error)
			toast({ title: t("notes.editor.export"), description: saved.error, variant: "destructive" });
	};
	const start = (request: () => Promise<Outcome> | undefined) =>
		inBackground(logger, "An export", () => save(request));
	// A plain function that returns an item, not a component: it is called while the menu is put
	// together and can't hold hooks.
	const entry = (label: string, request: () => Promise<Outcome> | undefined) => (
		<MenuItem onSelect={() => start(request)}>{label}</MenuItem>
	);
	// The same exports can be asked for from elsewhere in the panel, with the menu closed. They
	// take the same way through start, so they wait for the saves too, and the format is fixed:
	// Markdown for the note, plain text for the transcript.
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
