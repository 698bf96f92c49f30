/*
 * A button in the status bar names the destination of dictation, a note or the clipboard, and
 * opens a menu to change it. The choices are written to the settings store, from which the label,
 * the icon and the check marks are drawn again. The menu keeps for itself just whether it is open
 * and whether the note picker is unfolded.
 */
import { Clipboard, Pin, PinOff, Search, StickyNote } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { useActiveNoteId, useNotes } from "#renderer/notes/notesStore.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { MenuEntry } from "#renderer/ui/MenuEntry.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import { useNoteTitle } from "#renderer/windows/useNoteTitle.ts";

/** Where the next dictation goes. */
export function DestinationMenu() {
	const { t } = useTranslation();
	const isNote = useSettingsStore((state) => state.dictationDestination === "note");
	const targetId = useSettingsStore((state) => state.dictationTargetNoteId);
	const isPinned = useSettingsStore((state) => state.dictationTargetPinned);
	const openNoteId = useActiveNoteId();
	// Of the list, so that nothing flickers while browsing; the target may also be a note of another workspace.
	const listed = useNotes()
		.find(({ id }) => id === targetId)
		?.title.trim();
	// With a usable title in the list nothing is looked up. A target outside the list, or one
	// whose title is blank after trimming, is asked for by its id.
	const fetched = useNoteTitle(listed ? null : targetId);
	const note = listed || (fetched ?? t("statusBar.destinationNoNote"));
	const [isOpen, setIsOpen] = useState(false);
	const [isPicking, setIsPicking] = useState(false);
	// Closing also folds the picker, so the menu opens next time with its plain entries.
	const toggle = (next: boolean) => {
		setIsOpen(next);
		if (!next) setIsPicking(false);
	};
	// Makes a handler that acts and then closes the menu. The picker hands over an id, so its
	// handler is made and called in one go. Pinning and opening the picker don't use it, which
	// keeps the menu open.
	const choose = (act: () => void) => () => {
		act();
		toggle(false);
	};
	// Unpins too: a pinned target counts as held and couldn't be shown as following.
	const followNote = () => {
		getSettings().setDictationDestination("note");
		getSettings().setDictationTargetPinned(false);
	};

	const label = isNote ? t("statusBar.destinationNote", { note }) : t("statusBar.destinationClipboard");
	// A pin counts only with a note as destination and a target to hold; the setting itself may
	// stay true while pasting.
	const isHeld = isNote && isPinned && targetId !== null;
	// With target 7 and note 7 open, an unpinned target is following and a pinned one is held.
	// With note 9 open and no pin it is neither, `state` is false, and the hint below is the label
	// alone.
	const isFollowing = isNote && !isHeld && targetId === openNoteId;
	const state = isHeld
		? t("statusBar.destinationPinned")
		: isFollowing && t("statusBar.destinationFollowing");
	const hint = isNote ? [label, state].filter(Boolean).join(" · ") : t("statusBar.destinationTitle");
	return (
		<Popover
			label={t("statusBar.destinationTitle")}
			side="top"
			className={isPicking ? "w-72" : undefined}
			isOpen={isOpen}
			onOpenChange={toggle}
			trigger={
				<button type="button" title={hint}>
					<Icon of={isHeld ? Pin : isNote ? StickyNote : Clipboard} size="sm" />
					<span className="truncate">{label}</span>
				</button>
			}
		>
			{/* Above the entries, which stay where they are: a second click would else hit one of its own. */}
			{isNote && isPicking && (
				<>
					<DictationNotePicker
						isCompact
						autoFocusSearch
						selectedNoteId={targetId}
						onSelectNote={(noteId) => choose(() => getSettings().setDictationTargetNoteId(noteId))()}
					/>
					<hr />
				</>
			)}
			<MenuEntry icon={StickyNote} isChecked={isFollowing} onSelect={choose(followNote)}>
				{t("statusBar.chooseNote")}
			</MenuEntry>
			<MenuEntry
				icon={Clipboard}
				isChecked={!isNote}
				onSelect={choose(() => getSettings().setDictationDestination("paste"))}
			>
				{t("statusBar.choosePaste")}
			</MenuEntry>
			{isNote && (
				<>
					<hr />
					<MenuEntry icon={Search} onSelect={() => setIsPicking(true)}>
						{t("statusBar.pickNote")}
					</MenuEntry>
					<MenuEntry
						icon={isPinned ? PinOff : Pin}
						isDisabled={targetId === null}
						onSelect={() => getSettings().setDictationTargetPinned(!isPinned)}
					>
						{t(isPinned ? "statusBar.unpinDestination" : "statusBar.pinDestination")}
					</MenuEntry>
				</>
			)}
		</Popover>
	);
}
