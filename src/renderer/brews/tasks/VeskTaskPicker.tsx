/*
 * Draws a split button whose main half summarizes the note and whose menu half decides which
 * VeskTask does so. The list comes from the shared store, and the choice lives on the note itself:
 * picking one writes attached_action_id through the bridge, and the label and the tick follow once
 * the note arrives again with the new id. The component's own state holds just whether the
 * manager's dialog is open.
 */
import { ChevronDown } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useBrewRun } from "#renderer/brews/brews.ts";
import { getVeskTaskIcon } from "#renderer/brews/getVeskTaskIcon.ts";
import { previewAction } from "#renderer/brews/previewAction.ts";
import { summarizeNote } from "#renderer/brews/summarize.ts";
import { BareIconButton, Button, SplitButton } from "#renderer/ui/Button.tsx";
import { Menu, MenuItem, MenuLine } from "#renderer/ui/Menu.tsx";
import type { NoteItem } from "#types/store.ts";
import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { resolveAttachedAction } from "#utils/brews/resolveAttachedAction.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { hasTranscript } from "#utils/transcript/storedTranscript.ts";
import { ActionManagerDialog } from "./ActionManagerDialog.tsx";
import {
	getActionDisplayDescription,
	getActionDisplayName,
	loadActions,
	useActions,
} from "./veskTaskStore.ts";

/** Summarizes the note, and chooses the task that does it from now on. */
export function VeskTaskPicker({ note }: { note: NoteItem }) {
	const { t } = useTranslation();
	const actions = useActions();
	// With void the effect returns nothing; React would take a returned promise for a cleanup
	// function.
	useEffect(() => void loadActions(), []);
	const [isManaging, setIsManaging] = useState(false);
	const { status } = useBrewRun(note.id);
	const attachedId = note.attached_action_id;
	const action = resolveAttachedAction(actions, attachedId);
	// Without an id this is the task for a note that has no choice of its own; the menu names it
	// beside the entry that removes the choice.
	const usual = resolveAttachedAction(actions);
	const brewNow = t("notes.veskTasks.brewNow");
	const choose = t("notes.veskTasks.selectAction");
	// The store starts with an empty list, so this is the first picture in a new window. Hooks
	// have to stay above this return, since React needs the same ones in each render.
	if (!action || !usual) {
		return (
			// Until they are read: what stands beside it doesn't move then
			<SplitButton>
				<Button look="quiet" icon={getVeskTaskIcon(null)} disabled>
					{brewNow}
				</Button>
				<BareIconButton size="md" icon={ChevronDown} label={choose} disabled />
			</SplitButton>
		);
	}
	// Compared with the task that was found instead of asking whether an id is set: if attachedId
	// is 7 but task 1 was resolved, the note counts as not pinned.
	const isPinned = action.id === attachedId;
	const name = getActionDisplayName(action);
	const label = t(isPinned ? "notes.veskTasks.runPinned" : "notes.veskTasks.runInherited", { name });
	// A note with nothing but brew chips in its content and no transcript has nothing to
	// summarize.
	const hasWords = stripBrewChipsFromContent(note.content) !== "" || hasTranscript(note.transcript);
	// Locks the menu's trigger as well as the main button, so the task can't be switched here
	// while a summary is being made.
	const isDisabled = status === "processing" || !hasWords;
	// Null takes the choice off the note, so that it follows the default again.
	const attach = (id: number | null) =>
		inBackground(logger, "Choosing a VeskTask", bridge.updateNote(note.id, { attached_action_id: id }));
	return (
		<>
			<SplitButton>
				<Button
					look="quiet"
					icon={getVeskTaskIcon(action.icon)}
					aria-label={label}
					title={label}
					disabled={isDisabled}
					onClick={() => inBackground(logger, "A summary", summarizeNote(note, action))}
				>
					{brewNow}
				</Button>
				<Menu
					label={choose}
					side="top"
					align="end"
					className="max-w-96"
					trigger={<BareIconButton size="md" icon={ChevronDown} label={choose} disabled={isDisabled} />}
				>
					<MenuItem isChecked={!isPinned} onSelect={() => attach(null)}>
						{t("notes.veskTasks.useDefault", { name: getActionDisplayName(usual) })}
					</MenuItem>
					<MenuLine />
					{actions.map((one) => (
						<MenuItem
							key={one.id}
							icon={getVeskTaskIcon(one.icon)}
							description={getActionDisplayDescription(one)}
							isChecked={one.id === attachedId}
							onSelect={() => attach(one.id)}
						>
							{getActionDisplayName(one)}
						</MenuItem>
					))}
					<MenuLine />
					<MenuItem onSelect={() => setIsManaging(true)}>{t("notes.veskTasks.manage")}</MenuItem>
				</Menu>
			</SplitButton>
			<ActionManagerDialog
				open={isManaging}
				onClose={() => setIsManaging(false)}
				onPreview={(task) => previewAction(task, note)}
			/>
		</>
	);
}
