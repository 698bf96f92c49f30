/*
 * Shows the transcript of one source in a dialog, with a copy button, the summaries made from its
 * recording and a player where there is audio. The outer component opens on a source that isn't
 * null and spreads it into the content, so without a source the content is unmounted along with
 * its player and loaded summaries. The content draws editable lines where the source has any, and
 * otherwise the recording's own text, read-only. Seeking runs from the transcript through a ref to
 * the player in the footer.
 */
import { Coffee, Copy, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { EditableTranscript } from "#renderer/notes/transcript/EditableTranscript.tsx";
import type { NoteLines } from "#renderer/notes/transcript/useNoteLines.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { PlayerHandle } from "#renderer/ui/Player.tsx";
import { RecordingPlayer } from "#renderer/ui/RecordingPlayer.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { NoteBrew, TranscriptionItem } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { useRecordingFacts } from "./useRecordingFacts.ts";

/**
 * What the dialog shows at one time: a recording with its lines, or dictated lines that have no
 * recording.
 */
export interface TranscriptSource {
	title: string;
	/** None for what was dictated without one. */
	recording: TranscriptionItem | null;
	/**
	 * The lines of this source alone; edits go through the note, which holds all of them.
	 */
	lines: readonly TranscriptSegment[];
}
interface RecordingTranscriptDialogProps {
	noteId: number;
	note: NoteLines;
	/** None while it is closed. */
	source: TranscriptSource | null;
	onClose: () => void;
}
/** What one recording has brought into its note. Edits are made to the note. */
export function RecordingTranscriptDialog({ source, onClose, ...rest }: RecordingTranscriptDialogProps) {
	return (
		<FrameDialog
			isOpen={source !== null}
			onClose={onClose}
			title={source?.title ?? ""}
			className="flex h-164 w-2xl flex-col overflow-hidden rounded-xl bg-raised shadow-lg"
		>
			{source && <Content {...rest} {...source} onClose={onClose} />}
		</FrameDialog>
	);
}

/**
 * The source's fields take the place of the nullable source, so the content needn't ask whether
 * the dialog is open.
 */
type ContentProps = Omit<RecordingTranscriptDialogProps, "source"> & TranscriptSource;
function Content({ noteId, note, recording, lines, title, onClose }: ContentProps) {
	const { t } = useTranslation();
	const factsOf = useRecordingFacts();
	// Filled only while the footer has mounted the player, hence the optional call when a line
	// seeks.
	const player = useRef<PlayerHandle>(null);
	// The lines win, one to a row; the recording's trimmed text stands in only when they join to
	// an empty string. Without either, the text is empty, which disables copying and shows the
	// empty message.
	const text = lines.map((line) => line.text).join("\n") || (recording?.text.trim() ?? "");
	// Decides both the footer and the seek callback, so the transcript offers no seeking where no
	// player is mounted.
	const canPlay = Boolean(recording?.has_audio);
	// One element for two places: the end of the editable list or below the plain text. It is null
	// without a recording, because summaries are looked up by the recording's id.
	const summaries = recording && <Summaries noteId={noteId} recordingId={recording.id} />;
	return (
		<>
			<header className="border-b border-border ps-5 pe-4 pt-4 pb-3">
				<div className="cluster">
					<h2 className="grow text-lg font-semibold" aria-hidden="true">
						{title}
					</h2>
					<CopyButton text={text} />
					<BareIconButton icon={X} label={t("windowControls.close")} onClick={onClose} />
				</div>
				{recording && (
					<p className="num text-sm text-muted">
						{Object.values(factsOf(recording)).filter(Boolean).join(" · ")}
					</p>
				)}
			</header>
			{lines.length > 0 ? (
				<EditableTranscript
					noteId={noteId}
					note={note}
					shown={lines}
					recordings={recording ? [recording] : undefined}
					onSeekToElapsed={canPlay ? (seconds) => player.current?.seek(seconds) : undefined}
					end={summaries}
					className="grow"
					listClassName="ps-7 pe-5 py-4"
				/>
			) : (
				<div className="scroll grow px-5 py-4">
					{text ? (
						<>
							<p className="mb-4 rounded-md bg-sunken px-3 py-2 text-sm text-muted">
								{t(
									`notes.recordings.transcriptDialog.unmatched.${note.lines.length > 0 ? "no_matching_segments" : "generic"}`,
								)}
							</p>
							<p className="font-page text-lg whitespace-pre-wrap wrap-anywhere select-text">{text}</p>
						</>
					) : (
						<p className="text-muted">{t("notes.recordings.transcriptDialog.empty")}</p>
					)}
					{summaries}
				</div>
			)}
			{recording && canPlay && (
				<footer className="border-t border-border py-2 ps-3 pe-5">
					<RecordingPlayer ref={player} recording={recording} />
				</footer>
			)}
		</>
	);
}

function CopyButton({ text }: { text: string }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const copy = async () => {
		// Both outcomes end in a toast, as nothing in the dialog itself would show whether the
		// text was copied.
		const { success } = await settle(bridge.writeClipboard(text));
		if (success) toast({ title: t("notes.recordings.transcriptDialog.copied"), variant: "success" });
		else toast({ title: t("notes.recordings.transcriptDialog.copyFailed"), variant: "destructive" });
	};
	return (
		<Button size="sm" icon={Copy} disabled={!text} onClick={() => void copy()}>
			{t("notes.recordings.transcriptDialog.copy")}
		</Button>
	);
}

/** Nothing while there are none. */
function Summaries({ noteId, recordingId }: { noteId: number; recordingId: number }) {
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	const [brews, setBrews] = useState<NoteBrew[]>([]);
	useEffect(() => {
		// Set by the cleanup, so that a late answer for an earlier note or recording can't replace
		// the list once the ids have changed or the dialog has closed.
		let isGone = false;
		inBackground(logger, "Reading a recording's summaries", async () => {
			// The bridge answers for the whole note, so the summaries of its other recordings are
			// filtered out here.
			const all = await bridge.getBrewsForNote(noteId);
			if (!isGone) setBrews(all.filter((brew) => brew.source_transcription_id === recordingId));
		});
		return () => {
			isGone = true;
		};
	}, [noteId, recordingId]);
	if (brews.length === 0) return null;
	return (
		<section className="mt-6 grid gap-1 ps-1 text-sm">
			<h3 className="mb-0.5 text-base font-semibold">{t("notes.recordings.transcriptDialog.summaries")}</h3>
			{brews.map(({ id, action_name, created_at }) => (
				<p key={id} className="cluster">
					<Icon of={Coffee} />
					{action_name}
					<span className="text-muted">{timeOf(created_at)}</span>
				</p>
			))}
		</section>
	);
}
