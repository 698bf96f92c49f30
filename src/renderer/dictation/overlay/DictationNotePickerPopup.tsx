import "./notePickerPopup.css";
import { X } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { shouldUseSpeakerDictation } from "#renderer/dictation/capture/speakerDictation.ts";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { tell } from "#renderer/dictation/tell.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";

const hide = () => tell("The note picker stays", bridge.hideDictationNotePicker());

/** The window that asks for a note when a dictation has none to go to. */
export default function DictationNotePickerPopup() {
	const { t } = useTranslation();
	const settings = useSettingsStore();
	const [openings, setOpenings] = useState(0);
	useEffect(() => bridge.onNotePickerOpened(() => setOpenings((count) => count + 1)), []);
	useEffect(() => {
		const press = ({ key }: KeyboardEvent) => key === "Escape" && hide();
		window.addEventListener("keydown", press);
		return () => window.removeEventListener("keydown", press);
	}, []);
	const choose = (noteId: number | null) => {
		settings.setDictationTargetNoteId(noteId);
		if (noteId !== null) hide();
	};
	return (
		<div className="fixed inset-0 p-2">
			<section className="menu note-picker-window">
				<header>
					<span className="truncate">{t("dictationNotePicker.popupTitle")}</span>
					<BareIconButton icon={X} label={t("common.close")} onClick={hide} />
				</header>
				<DictationNotePicker
					key={openings} // with the notes of this moment, and an empty search
					autoFocusSearch
					selectedNoteId={settings.dictationTargetNoteId}
					onSelectNote={choose}
				/>
				{shouldUseSpeakerDictation(settings) && <footer>{t("dictationNotePicker.speakerModeHint")}</footer>}
			</section>
		</div>
	);
}
