/*
 * Shows a floating bar with the actions for the selected dictations. Grouping, flagging and
 * deleting call a method of `selection` and hand its promise to `run`, which deals with failures.
 * The local `isAsking` swaps the actions for a question before anything is deleted. Cancelling
 * returns to the actions, with the focus on Delete.
 */
import { X } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { FloatingBar } from "#renderer/ui/FloatingBar.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { GroupAssignMenu } from "./GroupAssignMenu.tsx";
import type { TranscriptionSelection } from "./useTranscriptionSelection.ts";

interface HistorySelectionBarProps {
	selection: TranscriptionSelection;
	/** Tells of a failure. */
	run: (work: Promise<void>, kind?: "delete") => void;
}
/** What can be done with all selected dictations. Deleting asks in its own place. */
export function HistorySelectionBar({ selection, run }: HistorySelectionBarProps) {
	const { t } = useTranslation();
	const [isAsking, setIsAsking] = useState(false);
	// A ref and not state: it has to last until the Delete button is mounted again, and changing
	// it needs no render.
	const isDeclined = useRef(false);
	// React calls this with the button when it is mounted and with null when it goes. As a new
	// function on each render it is also called after later renders, so the flag is reset to move
	// the focus just once per cancel.
	const takeFocusBack = (button: HTMLButtonElement | null) => {
		if (!button || !isDeclined.current) return;
		isDeclined.current = false;
		button.focus();
	};
	const { count } = selection;
	const selected = t("history.selection.nSelected", { count });
	const decline = () => {
		isDeclined.current = true;
		setIsAsking(false);
	};
	const remove = () => {
		// The question closes before the work begins, so after a failure the bar shows its actions
		// again.
		setIsAsking(false);
		run(selection.deleteSelected(), "delete");
	};
	return (
		<div className="pointer-events-none fixed inset-x-4 bottom-[calc(var(--size-statusbar)+1rem)] z-(--z-sticky) flex justify-center ps-(--size-rail)">
			<FloatingBar
				isQuestion={isAsking}
				label={isAsking ? t("history.selection.deleteConfirm", { count }) : selected}
				className="pointer-events-auto animate-[enter_0.2s]"
			>
				{isAsking ? (
					<>
						<Button size="sm" autoFocus onClick={decline}>
							{t("history.selection.cancel")}
						</Button>
						<Button size="sm" look="danger" onClick={remove}>
							{t("history.selection.delete")}
						</Button>
					</>
				) : (
					<>
						<GroupAssignMenu onAssign={(groupId) => run(selection.assignToGroup(groupId))} />
						{selection.hasSelectedValid && (
							<Button size="sm" look="quiet" onClick={() => run(selection.markInvalid(true))}>
								{t("history.selection.flagInvalid")}
							</Button>
						)}
						{selection.hasSelectedInvalid && (
							<Button size="sm" look="quiet" onClick={() => run(selection.markInvalid(false))}>
								{t("history.selection.flagValid")}
							</Button>
						)}
						<Button ref={takeFocusBack} size="sm" look="quiet-danger" onClick={() => setIsAsking(true)}>
							{t("history.selection.delete")}
						</Button>
					</>
				)}
				<IconButton icon={X} label={t("history.selection.deselectAll")} onClick={selection.clear} />
			</FloatingBar>
		</div>
	);
}
