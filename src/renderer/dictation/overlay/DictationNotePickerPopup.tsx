import "./notePickerPopup.css";
import { X } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { shouldUseSpeakerDictation } from "#renderer/dictation/capture/speakerDictation.ts";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { tell } from "#renderer/dictation/tell.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { settle } from "#utils/lib/settle.ts";

/** The window that asks for a note when a dictation has none to go to. */
export default function DictationNotePickerPopup() {
	const { t } = useTranslation();
	const settings = useSettingsStore();
	const { toast } = useToast();
	const [openings, setOpenings] = useState(0);
	/** Their note is gone. The next one that is chosen gets them. */
	const [words, setWords] = useState("");
	const [recordings, setRecordings] = useState<number[]>([]);
	const hide = useCallback(() => {
		setWords("");
		setRecordings([]);
		tell("The note picker stays", bridge.hideDictationNotePicker());
	}, []);
	useEffect(
		() =>
			bridge.onNotePickerOpened((opened) => {
				setOpenings((count) => count + 1);
				setWords((waiting) => [waiting, opened.words].filter(Boolean).join("\n\n"));
				const { transcriptionId } = opened;
				if (transcriptionId) setRecordings((waiting) => [...waiting, transcriptionId]);
			}),
		[],
	);
	useEffect(() => {
		const press = ({ key }: KeyboardEvent) => key === "Escape" && hide();
		window.addEventListener("keydown", press);
		return () => window.removeEventListener("keydown", press);
	}, [hide]);
	const isWithoutWords = words === "" && recordings.length === 0;
	useEffect(() => {
		if (!isWithoutWords) return;
		// Whoever opens a note in the control panel meanwhile, or has dictations pasted, has answered there.
		return useSettingsStore.subscribe((now, before) => {
			const { dictationTargetNoteId: noteId, dictationDestination: destination } = now;
			const isChosen = noteId !== null && noteId !== before.dictationTargetNoteId;
			if (isChosen || destination !== before.dictationDestination) hide();
		});
	}, [isWithoutWords, hide]);
	const choose = async (noteId: number | null) => {
		// Who says where these words belong doesn't speak of the next ones, which have a note already
		if (!words || noteId === null || settings.dictationTargetNoteId === null)
			settings.setDictationTargetNoteId(noteId);
		if (noteId === null) return;
		const answer = words ? await settle(bridge.appendDictationToNote(noteId, words)) : { success: true };
		if (answer.success) {
			for (const id of recordings)
				tell("A recording stays with its deleted note", bridge.linkTranscriptionToNote(id, noteId));
			hide();
		} else toast({ title: t("hooks.audioRecording.appendFailed.title"), variant: "destructive" });
	};
	return (
		<div className="fixed inset-0 p-2">
			<section className="menu note-picker-window">
				<header>
					<span className="truncate">{t("dictationNotePicker.popupTitle")}</span>
					<BareIconButton icon={X} label={t("common.close")} onClick={hide} />
				</header>
				{words && <p className="muted small line-clamp-2 px-3.5 pb-1">{words}</p>}
				<DictationNotePicker
					key={openings} // with the notes of this moment, and an empty search
					autoFocusSearch
					selectedNoteId={settings.dictationTargetNoteId}
					onSelectNote={(noteId) => void choose(noteId)}
				/>
				{shouldUseSpeakerDictation(settings) && <footer>{t("dictationNotePicker.speakerModeHint")}</footer>}
			</section>
		</div>
	);
}
