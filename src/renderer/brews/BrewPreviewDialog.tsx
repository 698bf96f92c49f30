/*
 * Shows one stored summary in a dialog, to be read and not edited, with buttons to copy it, add it
 * to the note or make a sub note from it. The parent holds both whether the dialog is open and
 * which summary it shows. Without a summary a notice stands in place of the text, and the footer
 * keeps just the close button and a copy button that is off.
 */
import { Coffee, Copy } from "lucide-react";
import { useTranslation } from "react-i18next";
import { RichTextEditor } from "#renderer/editor/RichTextEditor.tsx";
import { Button } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { NoteBrew } from "#types/store.ts";
import { CopyBrewButton } from "./CopyBrewButton.tsx";
import { SubnoteButton, type SubnoteOffer } from "./SubnoteButton.tsx";

interface BrewPreviewDialogProps {
	open: boolean;
	onClose: () => void;
	/** Null: it was deleted meanwhile. */
	brew: NoteBrew | null;
	/** What can be done with a stored one. */
	onAddToNotes?: (brew: NoteBrew) => void;
	/**
	 * Without it there is no sub note button. With it, the dialog closes after a press, whether a
	 * sub note was asked for or an existing one opened.
	 */
	subnote?: SubnoteOffer;
}
/** One summary, to be read. */
export function BrewPreviewDialog({ open, onClose, brew, onAddToNotes, subnote }: BrewPreviewDialogProps) {
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	// An empty action_name gets the general title just like a missing one, hence || and not ??.
	// The key gives each summary an editor of its own, so that no state of the one before stays in
	// it.
	return (
		<Dialog
			isOpen={open}
			onClose={onClose}
			className="max-h-[80vh]! w-[min(36rem,90vw)]! grid-rows-[auto_minmax(0,1fr)_auto] gap-3!"
			title={
				<span className="cluster">
					<Icon of={Coffee} className="text-primary" />
					<span className="truncate">{brew?.action_name || t("notes.brews.chipUntitled")}</span>
				</span>
			}
			description={brew && timeOf(brew.created_at)}
			footer={
				<>
					{brew && onAddToNotes && (
						<Button
							onClick={() => {
								// Adding isn't waited for: the dialog asks to be closed right
								// after the summary has been handed over.
								onAddToNotes(brew);
								onClose();
							}}
						>
							{t("notes.brews.addToNotes")}
						</Button>
					)}
					{brew && subnote && <SubnoteButton brew={brew} {...subnote} hasIcon onDone={onClose} />}
					<CopyBrewButton icon={Copy} brew={brew} />
					<Button look="primary" onClick={onClose}>
						{t("notes.brews.previewClose")}
					</Button>
				</>
			}
		>
			<div className="scroll max-h-[50vh] rounded-md border border-border-strong bg-surface px-4 py-3.5">
				{brew ? (
					<RichTextEditor
						key={brew.id}
						value={brew.content}
						disabled
						enableBrewChips={false}
						ariaLabel={t("notes.editor.brewBody")}
					/>
				) : (
					<p className="p-4 text-center text-muted">{t("notes.brews.previewMissing")}</p>
				)}
			</div>
		</Dialog>
	);
}
