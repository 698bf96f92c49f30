/*
 * Offers what can be done with selected transcript lines: give them a speaker's name, delete them
 * or drop the selection. Deleting takes two steps, as the first press swaps the whole bar for a
 * question and only the answer there calls the parent. The selection itself belongs to the parent,
 * which passes in its size and hears of every action through callbacks.
 */
import { UserPen, X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { FloatingBar } from "#renderer/ui/FloatingBar.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { type People, SpeakerNamePicker } from "./SpeakerNamePicker.tsx";

interface SpeakerSelectionBarProps {
	count: number;
	/** Where their words can still be heard. */
	hasSound: boolean;
	people: People;
	onClear: () => void;
	onAssignName: (name: string) => void;
	onDeleteSelected: () => void;
}
/** What can be done with the selected lines. */
export function SpeakerSelectionBar(props: SpeakerSelectionBarProps) {
	const { count, hasSound, people, onClear, onAssignName, onDeleteSelected } = props;
	const { t } = useTranslation();
	/** The number of lines that were asked about: with another one it is another question. Null once the answer was no. */
	const [askedAbout, setAskedAbout] = useState<number | null>();
	// Neither undefined nor null equals a count, so the question is closed at first and after an
	// answer. If it was asked about 3 lines and a fourth is selected, 3 no longer equals 4 and the
	// plain bar is back.
	if (askedAbout === count) {
		const question = t("notes.speaker.deleteLinesConfirm", { count });
		return (
			<FloatingBar
				isQuestion
				className="mx-auto my-2 w-fit"
				label={hasSound ? joinSentences(question, t("notes.speaker.soundKept")) : question}
			>
				<Button size="sm" autoFocus onClick={() => setAskedAbout(null)}>
					{t("notes.speaker.cancel")}
				</Button>
				<Button
					size="sm"
					look="danger"
					onClick={() => {
						// Undefined and not null: null would make a bar that is drawn again put
						// the focus on its delete button.
						setAskedAbout(undefined);
						onDeleteSelected();
					}}
				>
					{t("notes.speaker.deleteLines")}
				</Button>
			</FloatingBar>
		);
	}
	// Both branches return a FloatingBar in the same place, so React keeps it and compares the
	// children. The key "ask" makes the delete button a new one instead of a reused button of the
	// question. Without it autoFocus, which acts on mounting, wouldn't bring the focus back here
	// after a cancel.
	return (
		<FloatingBar className="mx-auto my-2 w-fit" label={t("notes.speaker.selected", { n: count })}>
			<SpeakerNamePicker
				side="top"
				people={people}
				onSelectName={onAssignName}
				trigger={
					<Button size="sm" icon={UserPen}>
						{t("notes.speaker.assignTo")}
					</Button>
				}
			/>
			<Button
				key="ask"
				size="sm"
				look="quiet-danger"
				autoFocus={askedAbout === null}
				onClick={() => setAskedAbout(count)}
			>
				{t("notes.speaker.deleteLines")}
			</Button>
			<IconButton icon={X} label={t("notes.speaker.deselectAll")} onClick={onClear} />
		</FloatingBar>
	);
}
