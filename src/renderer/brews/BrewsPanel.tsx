/*
 * Shows a note's summaries as a list beside the chosen one, whose text stands in an editor above a
 * row of actions. Which one is chosen or edited is local state; the summaries, their changes and
 * their removal belong to the hook result passed in. While rendering, the panel takes over a
 * summary that was asked for, falls back to the newest, and then pins what it shows. BrewActions
 * works on that one and reports a deletion back, so that the list can drop it.
 */
import "#renderer/ui/card.css";
import "./brewsPanel.css";
import { Coffee, Mic } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { RichTextEditor } from "#renderer/editor/RichTextEditor.tsx";
import { type SendTarget, usePush, useSendTargets } from "#renderer/integrations/usePush.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { List, useKeptFocus } from "#renderer/ui/List.tsx";
import { Badge, Dot } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { NoteBrew, TranscriptionItem } from "#types/store.ts";
import { settle } from "#utils/lib/settle.ts";
import { beginningOf } from "#utils/transcript/elapsed.ts";
import { useAskedBrewId } from "./brews.ts";
import { CopyBrewButton } from "./CopyBrewButton.tsx";
import type { useNoteBrews } from "./noteBrews.ts";
import { SubnoteButton, type SubnoteOffer } from "./SubnoteButton.tsx";
import { refreshUnreadBrewCounts } from "./unreadBrewCountStore.ts";

/** What becomes of a summary: words of its note, or a note below it. */
interface BrewUses {
	onAddToNotes: (brew: NoteBrew) => void;
	subnote: SubnoteOffer;
}
interface BrewsPanelProps extends BrewUses {
	summaries: ReturnType<typeof useNoteBrews>;
	/**
	 * Marks the newest summary alone, with a warning dot in the list and in the heading; older
	 * ones never carry it.
	 */
	isStale: boolean;
	recordings: readonly TranscriptionItem[];
	/** Stands below the chosen summary. */
	children?: ReactNode;
}
/**
 * A note's summaries, the newest first; that one can be edited. What is being read stays when the next one comes by itself,
 * and what is being edited whenever it comes.
 */
export function BrewsPanel(props: BrewsPanelProps) {
	const { summaries, isStale, recordings, onAddToNotes, subnote, children } = props;
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	// Undefined until a first summary is shown; from then on the id of the one on display.
	const [chosenId, choose] = useState<number>();
	// The summary that last got the focus while it was the newest. It stays editable when a newer
	// one arrives, since its editor would else be turned off in the middle of typing.
	const [editedId, setEditedId] = useState<number>();
	const [isEditing, setIsEditing] = useState(false);
	const askedId = useAskedBrewId();
	// Starts with the present id, so that a summary asked for before the panel was mounted doesn't
	// count as a new one.
	const [lastAskedId, setLastAskedId] = useState(askedId);
	const { brews, edit, forget } = summaries;
	// Relies on the list being sorted with the newest first; undefined if there are none.
	const [newest] = brews;
	const panel = useRef<HTMLElement>(null);
	const keepFocus = useKeptFocus(panel);
	// The id can be known before the list has been loaded again, so it waits until the summary is
	// there. With 4 on display and 5 asked for, a list of 4 alone changes nothing; once it holds 5
	// and 4, the panel goes to 5.
	if (askedId !== lastAskedId && brews.some(({ id }) => id === askedId)) {
		// Noted even while something is being edited, else the panel would jump to the new summary
		// as soon as the editor loses the focus.
		setLastAskedId(askedId);
		if (askedId !== null && !isEditing) choose(askedId);
	}
	// A chosen summary that has been deleted is no longer found, and the newest takes its place.
	const brew = brews.find(({ id }) => id === chosenId) ?? newest;
	// Pins what is shown. If the choice stayed open, a summary that comes by itself would push
	// away the one being read: with 4 pinned, the arrival of 5 leaves 4 on display. The next
	// render finds both ids equal, which ends the repetition.
	if (brew && brew.id !== chosenId) choose(brew.id);
	if (!brew) {
		return (
			<EmptyState icon={Coffee} title={t("notes.brews.empty")} description={t("notes.brews.emptyHint")} />
		);
	}
	const staleMark = isStale && (
		<span role="img" aria-label={t("notes.editor.staleIndicator")} title={t("notes.editor.staleIndicator")}>
			<Dot tone="warning" />
		</span>
	);
	// A summary of the whole note names no recording, and a named one may be missing from the
	// list; the line about its origin is left out in both cases.
	const recording = recordings.find(({ id }) => id === brew.source_transcription_id);
	const recordedAt = recording && timeOf(beginningOf(recording));
	// In the preview a dot replaces the last comma, the one with no other comma after it: "Mon, 3
	// May, 10:15" becomes "Mon, 3 May · 10:15". A time without a comma stays as it is.
	return (
		<section ref={panel} className="summaries scroll" {...keepFocus}>
			<nav aria-label={t("notes.brews.sidebar")}>
				<div className="group-label pt-0!">{t("notes.brews.sidebar")}</div>
				<List label={t("notes.brews.sidebar")} open={brew.id}>
					{brews.map((one) => (
						<ItemRow
							key={one.id}
							title={one.action_name || t("notes.brews.untitledBrew")}
							current={one === brew}
							onOpen={() => choose(one.id)}
							marks={
								one === newest && (
									<>
										<Badge tone="primary">{t("notes.brews.latest")}</Badge>
										{staleMark}
									</>
								)
							}
							preview={timeOf(one.created_at).replace(/, (?=[^,]*$)/, " · ")}
						/>
					))}
				</List>
			</nav>
			<div className="grid content-start gap-2">
				<header className="cluster">
					<b className="truncate font-semibold">{brew.action_name || t("notes.brews.untitledBrew")}</b>
					{brew === newest && staleMark}
					<span className="muted small num ms-auto shrink-0">{timeOf(brew.created_at)}</span>
				</header>
				{recordedAt && (
					<p className="muted small cluster">
						<Icon of={Mic} size="sm" />
						{t("notes.brews.fromRecording", { recording: recordedAt })}
					</p>
				)}
				<div className="card summary">
					<div
						onFocus={() => {
							// React lets focus and blur bubble, so this element hears of them from
							// the editor inside it.
							setIsEditing(true);
							// Older summaries can get the focus too, but that must not make them
							// editable.
							if (brew === newest) setEditedId(brew.id);
						}}
						onBlur={() => setIsEditing(false)}
					>
						<RichTextEditor
							key={brew.id}
							value={brew.content}
							disabled={brew !== newest && brew.id !== editedId}
							enableBrewChips={false}
							ariaLabel={t("notes.editor.brewBody")}
							undoKey={`summary ${brew.id}`}
							onChange={(content) => edit(brew, content)}
						/>
					</div>
					<BrewActions
						key={`actions${brew.id}`}
						brew={brew}
						onAddToNotes={onAddToNotes}
						subnote={subnote}
						onDeleted={() => forget(brew.id)}
					/>
				</div>
				{children}
			</div>
		</section>
	);
}

interface BrewActionsProps extends BrewUses {
	brew: NoteBrew;
	onDeleted: () => void;
}
/**
 * The panel gives it a key with the summary's id, so a busy mark or an open question never carries
 * over to another summary.
 */
function BrewActions({ brew, onAddToNotes, subnote, onDeleted }: BrewActionsProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { confirmDialog, showConfirmDialog, hideConfirmDialog } = useDialogs();
	const [isDeleting, setIsDeleting] = useState(false);
	const push = usePush();
	const sendTargets = useSendTargets();
	// The slug of the target that is being sent to. While it is set, that button is busy and those
	// of the other targets are off, so one sending runs at a time.
	const [sendingTo, setSendingTo] = useState<string | null>(null);
	const send = async (target: SendTarget) => {
		setSendingTo(target.slug);
		await push(target, { kind: "brew", id: brew.id, noteId: brew.note_id });
		setSendingTo(null);
	};
	// Reached only through the confirmation. The summary leaves the list after the main process
	// has reported success; on failure it stays, and a toast says so.
	const remove = async () => {
		setIsDeleting(true);
		const answer = await settle(bridge.deleteBrew(brew.id));
		// Reset before the answer is looked at, so that the button can be used again after a
		// failure.
		setIsDeleting(false);
		if (!answer.success) {
			logger.warn("Failed to delete brew", answer, "notes");
			toast({ title: t("notes.brews.deleteFailed"), variant: "destructive" });
			return;
		}
		// Comes before the counts, so that the list needn't wait for them. This component may be
		// gone afterwards, and what follows sets none of its state.
		onDeleted();
		await refreshUnreadBrewCounts();
	};
	const askToDelete = () =>
		showConfirmDialog({
			title: t("notes.brews.deleteConfirmTitle"),
			description: t("notes.brews.deleteConfirmDescription"),
			confirmText: t("notes.brews.delete"),
			variant: "destructive",
			onConfirm: () => void remove(),
		});
	return (
		<footer>
			<Button size="sm" onClick={() => onAddToNotes(brew)}>
				{t("notes.brews.addToNotes")}
			</Button>
			<SubnoteButton brew={brew} look="quiet" size="sm" {...subnote} />
			<CopyBrewButton size="sm" look="quiet" brew={brew} />
			{sendTargets.map((target) => (
				<Button
					key={target.slug}
					size="sm"
					look="quiet"
					disabled={sendingTo !== null && sendingTo !== target.slug}
					isBusy={sendingTo === target.slug}
					onClick={() => void send(target)}
				>
					{sendingTo === target.slug
						? t("integrations.common.sending")
						: t("integrations.common.sendTo", { name: target.label })}
				</Button>
			))}
			<Button size="sm" look="quiet-danger" className="ms-auto" isBusy={isDeleting} onClick={askToDelete}>
				{t("notes.brews.delete")}
			</Button>
			<ConfirmDialog {...confirmDialog} onClose={hideConfirmDialog} />
		</footer>
	);
}
