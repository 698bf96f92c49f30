import "./overlay.css";
import { Copy, EyeOff, Mic, Pin, PinOff, Settings, Square, StickyNote } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { useLastHeard } from "#renderer/dictation/lastWords.ts";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { MenuEntry } from "#renderer/ui/MenuEntry.tsx";

const MAX_HEIGHT_PX = 420;
const ROOM_FOR_MIC_PX = 48;
/** Not the window's height: that follows the menu, which can thus open in one step. */
const limitHeight = () => ({ maxHeight: Math.min(MAX_HEIGHT_PX, screen.availHeight - ROOM_FOR_MIC_PX) });

interface DictationCommandMenuProps {
	/** Of the target note; null when there is none. */
	noteTitle: string | null;
	isListening: boolean;
	onToggleListening: () => void;
	/** Of a conversation, while one is recorded. */
	onStopRecording?: () => void;
	onClose: () => void;
}
export function DictationCommandMenu(props: DictationCommandMenuProps) {
	const { noteTitle, isListening, onToggleListening, onStopRecording, onClose } = props;
	const { t } = useTranslation();
	const settings = useSettingsStore();
	const { dictationTargetNoteId: target, dictationTargetPinned: isPinned } = settings;
	const heard = useLastHeard();
	const isNote = settings.dictationDestination === "note";
	const hasTarget = isNote && target !== null;

	const thenClose = (act: () => unknown) => () => {
		onClose();
		void act();
	};
	const choose = (noteId: number | null) => {
		settings.setDictationTargetNoteId(noteId);
		if (noteId !== null) onClose();
	};
	const focusSearch = () => document.querySelector<HTMLElement>("[data-dictation-search]")?.focus();
	return (
		<div
			className="menu overlay-menu"
			role="dialog"
			aria-label={t("app.commandMenu.menu")}
			style={limitHeight()}
		>
			{onStopRecording && (
				<MenuEntry icon={Square} onSelect={thenClose(onStopRecording)}>
					{t("app.commandMenu.stopRecording")}
				</MenuEntry>
			)}
			<MenuEntry icon={isListening ? Square : Mic} onSelect={thenClose(onToggleListening)}>
				{t(isListening ? "app.commandMenu.stopListening" : "app.commandMenu.startListening")}
			</MenuEntry>
			{isNote && (
				<MenuEntry
					icon={StickyNote}
					end={hasTarget && isPinned && <Icon of={Pin} size="sm" />}
					onSelect={focusSearch}
				>
					{hasTarget ? noteTitle || t("dictationNotePicker.untitled") : t("app.commandMenu.selectNote")}
				</MenuEntry>
			)}
			{hasTarget && (
				<MenuEntry
					icon={isPinned ? PinOff : Pin}
					onSelect={() => settings.setDictationTargetPinned(!isPinned)}
				>
					{t(isPinned ? "statusBar.unpinDestination" : "statusBar.pinDestination")}
				</MenuEntry>
			)}
			{heard && (
				<MenuEntry icon={Copy} onSelect={thenClose(() => bridge.writeClipboard(heard))}>
					{t("app.commandMenu.copyHeard")}
				</MenuEntry>
			)}
			<MenuEntry icon={EyeOff} onSelect={thenClose(() => bridge.hideWindow())}>
				{t("app.commandMenu.hideForNow")}
			</MenuEntry>
			<MenuEntry icon={Settings} onSelect={thenClose(() => bridge.openControlPanel())}>
				{t("app.commandMenu.openSettings")}
			</MenuEntry>
			{isNote && (
				<>
					<hr />
					{!hasTarget && <p className="menu-label">{t("app.overlay.chooseNote")}</p>}
					<DictationNotePicker isCompact autoFocusSearch selectedNoteId={target} onSelectNote={choose} />
				</>
			)}
		</div>
	);
}
