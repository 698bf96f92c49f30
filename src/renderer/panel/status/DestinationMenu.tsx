import { Clipboard, Pin, PinOff, Search, StickyNote } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { useNoteTitle } from "#renderer/dictation/useNoteTitle.ts";
import { useNotes } from "#renderer/notes/notesStore.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { MenuEntry } from "#renderer/ui/MenuEntry.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";

/** Where the next dictation goes. */
export function DestinationMenu() {
	const { t } = useTranslation();
	const isNote = useSettingsStore((state) => state.dictationDestination === "note");
	const targetId = useSettingsStore((state) => state.dictationTargetNoteId);
	const isPinned = useSettingsStore((state) => state.dictationTargetPinned);
	// Of the list, so that nothing flickers while browsing; the target may also be a note of another workspace.
	const listed = useNotes()
		.find(({ id }) => id === targetId)
		?.title.trim();
	const fetched = useNoteTitle(listed ? null : targetId);
	const note = listed || (fetched ?? t("statusBar.destinationNoNote"));
	const [isOpen, setIsOpen] = useState(false);
	const [isPicking, setIsPicking] = useState(false);
	const toggle = (next: boolean) => {
		setIsOpen(next);
		if (!next) setIsPicking(false);
	};
	const choose = (destination: "note" | "paste") => {
		getSettings().setDictationDestination(destination);
		toggle(false);
	};

	const label = isNote ? t("statusBar.destinationNote", { note }) : t("statusBar.destinationClipboard");
	const isHeld = isNote && isPinned && targetId !== null;
	const following = t(isHeld ? "statusBar.destinationPinned" : "statusBar.destinationFollowing");
	return (
		<Popover
			label={t("statusBar.destinationTitle")}
			side="top"
			className={isPicking ? "w-72" : undefined}
			isOpen={isOpen}
			onOpenChange={toggle}
			trigger={
				<button type="button" title={isNote ? `${label} · ${following}` : t("statusBar.destinationTitle")}>
					<Icon of={isHeld ? Pin : isNote ? StickyNote : Clipboard} size="sm" />
					<span className="truncate">{label}</span>
				</button>
			}
		>
			<MenuEntry icon={StickyNote} isChecked={isNote} onSelect={() => choose("note")}>
				{t("statusBar.chooseNote")}
			</MenuEntry>
			<MenuEntry icon={Clipboard} isChecked={!isNote} onSelect={() => choose("paste")}>
				{t("statusBar.choosePaste")}
			</MenuEntry>
			{isNote && (
				<>
					<hr />
					<MenuEntry icon={Search} onSelect={() => setIsPicking(!isPicking)}>
						{t("statusBar.pickNote")}
					</MenuEntry>
					<MenuEntry
						icon={isPinned ? PinOff : Pin}
						isDisabled={targetId === null}
						onSelect={() => getSettings().setDictationTargetPinned(!isPinned)}
					>
						{t(isPinned ? "statusBar.unpinDestination" : "statusBar.pinDestination")}
					</MenuEntry>
					{isPicking && <hr />}
					{isPicking && (
						<DictationNotePicker
							isCompact
							autoFocusSearch
							selectedNoteId={targetId}
							onSelectNote={(noteId) => {
								getSettings().setDictationTargetNoteId(noteId, { source: "explicit" });
								toggle(false);
							}}
						/>
					)}
				</>
			)}
		</Popover>
	);
}
