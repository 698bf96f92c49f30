/*
 * Offers to summarize recordings with a split button: its main half runs the task resolved for the
 * note, its menu runs another one. RecordingBrewButton wraps it for a single recording and turns
 * the state of that recording's run, and whether it has text, into label, busy mark and refusal.
 * Nothing is started here; the chosen task goes up through onBrew.
 */
import { ChevronDown, Coffee } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { BareIconButton, Button, SplitButton } from "#renderer/ui/Button.tsx";
import { Menu, MenuItem, MenuLabel } from "#renderer/ui/Menu.tsx";
import type { ActionItem, NoteItem, TranscriptionItem } from "#types/store.ts";
import { resolveAttachedAction } from "#utils/brews/resolveAttachedAction.ts";
import { useBrewRun } from "./brews.ts";
import { getVeskTaskIcon } from "./getVeskTaskIcon.ts";
import { getActionDisplayName, loadActions, useActions } from "./tasks/veskTaskStore.ts";

interface BrewRecordingsButtonProps {
	/**
	 * Looked up among the loaded tasks by resolveAttachedAction; the result is what the main half
	 * runs and what the title names.
	 */
	attachedActionId: number | null;
	/** Else "Brew". */
	label?: string;
	/**
	 * Turns the menu off too, so that no other task can be picked meanwhile.
	 */
	isBusy?: boolean;
	/** Why there is nothing to summarize. */
	refusal?: string;
	/**
	 * Gets the resolved task or the one picked in the menu. A pick isn't written to the note here,
	 * so the main half keeps its task.
	 */
	onBrew: (action: ActionItem) => void;
}
/** Summarizes recordings with the note's VeskTask, or with another one for this once. */
export function BrewRecordingsButton(props: BrewRecordingsButtonProps) {
	const { attachedActionId, label, isBusy, refusal, onBrew } = props;
	const { t } = useTranslation();
	const actions = useActions();
	// An effect may return nothing but a cleanup function, so void drops what loadActions gives
	// back.
	useEffect(() => void loadActions(), []);
	const action = resolveAttachedAction(actions, attachedActionId);
	// Without a task there is nothing to run or to name. This has to stay below the hooks, which
	// React needs in the same order on every render.
	if (!action) return null;
	const choose = t("notes.recordings.brew.chooseAnalysis");
	// Compared with undefined, so an empty reason would turn the buttons off as well.
	const isDisabled = refusal !== undefined;
	return (
		// Around the buttons, since one that is off feels no pointer
		<SplitButton
			title={refusal ?? t("notes.recordings.brew.withTask", { name: getActionDisplayName(action) })}
		>
			<Button size="sm" icon={Coffee} isBusy={isBusy} disabled={isDisabled} onClick={() => onBrew(action)}>
				{label ?? t("notes.recordings.brew.action")}
			</Button>
			<Menu
				label={choose}
				trigger={
					<BareIconButton look="plain" icon={ChevronDown} label={choose} disabled={isDisabled || isBusy} />
				}
			>
				<MenuLabel>{choose}</MenuLabel>
				{actions.map((one) => (
					<MenuItem key={one.id} icon={getVeskTaskIcon(one.icon)} onSelect={() => onBrew(one)}>
						{getActionDisplayName(one)}
					</MenuItem>
				))}
			</Menu>
		</SplitButton>
	);
}

interface RecordingBrewButtonProps {
	note: Pick<NoteItem, "id" | "attached_action_id">;
	recording: TranscriptionItem;
	hasText: boolean;
	isTranscribing: boolean;
	onBrew: (action: ActionItem) => void;
}
export function RecordingBrewButton(props: RecordingBrewButtonProps) {
	const { note, recording, hasText, isTranscribing, onBrew } = props;
	const { t } = useTranslation();
	const { status, actionName } = useBrewRun(note.id, recording.id);
	// Has words for just the two states that count as busy; in any other the label stays undefined
	// and the button shows its usual one. A running task without a name, or with an empty one, is
	// called running in general.
	const label = {
		queued: t("notes.recordings.brew.queued"),
		processing: actionName || t("notes.recordings.brew.running"),
	};
	// Goes before the missing text: a recording that is being transcribed is refused for that
	// reason, whether it has text already or not.
	const transcribing = isTranscribing ? t("notes.recordings.brew.transcribing") : undefined;
	return (
		<BrewRecordingsButton
			attachedActionId={note.attached_action_id}
			label={status === "queued" || status === "processing" ? label[status] : undefined}
			isBusy={status === "queued" || status === "processing"}
			refusal={transcribing ?? (hasText ? undefined : t("notes.recordings.brew.noText"))}
			onBrew={onBrew}
		/>
	);
}
