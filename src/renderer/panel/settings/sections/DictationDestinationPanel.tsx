/*
 * Lets the user send dictated words into a note instead of pasting them, and pick that note. The
 * switch, the picker and the button all read the shared settings store, so a change in one shows
 * in the others at once. Once a note is chosen, a banner below the picker tells whether other
 * speakers in a call can be told apart, and offers the next step where one is open: granting
 * access to system audio or turning the feature on.
 */
import { AudioLines } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { DictationNotePicker } from "#renderer/dictation/notePicker/DictationNotePicker.tsx";
import { openNote } from "#renderer/notes/noteRequests.ts";
import { useSystemAudioPermission } from "#renderer/onboarding/permissions/useSystemAudioPermission.ts";
import { SettingControl } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { getSettings, useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { canSpeakerDictationLabel } from "#utils/dictation/speakerDictationSupport.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Into which note dictated words go, if not into the application in front. */
export function DictationDestinationPanel() {
	const { t } = useTranslation();
	// The selector gives a boolean, so this panel renders again for it only when the answer flips.
	const isNote = useSettingsStore((state) => state.dictationDestination === "note");
	// Null means that no note has been chosen. The button to open it and the banner about other
	// voices are then left out.
	const targetId = useSettingsStore((state) => state.dictationTargetNoteId);
	return (
		<SettingGroup
			id="settings-dictation-destination"
			title={t("settingsPage.general.dictationDestination.title")}
		>
			<SettingControl name="dictationDestination" text="settingsPage.general.dictationDestination.modeNote">
				{({ label, value, onChange }) => (
					<Toggle
						aria-label={label}
						checked={value === "note"}
						onChange={(isOn) => onChange(isOn ? "note" : "paste")}
					/>
				)}
			</SettingControl>
			{isNote && (
				<>
					<SettingRow
						label={t("settingsPage.general.dictationDestination.targetNote")}
						description={t("settingsPage.general.dictationDestination.targetNoteDescription")}
					>
						{targetId !== null && (
							<Button size="sm" onClick={() => inBackground(logger, "Opening a note", show(targetId))}>
								{t("settingsPage.general.dictationDestination.openNote")}
							</Button>
						)}
					</SettingRow>
					<div className="px-4 pb-4">
						<DictationNotePicker
							selectedNoteId={targetId}
							onSelectNote={getSettings().setDictationTargetNoteId}
						/>
						{targetId !== null && <OtherVoices />}
					</div>
				</>
			)}
		</SettingGroup>
	);
}

/**
 * Asks for the note first, because opening it also needs its folder and the settings hold just the
 * id.
 */
async function show(noteId: number): Promise<void> {
	const note = await bridge.getNote(noteId);
	// A note that no longer exists opens nothing.
	if (note) await openNote(note.id, note.folder_id);
}

/** Whether a dictation into a note hears the others of a call, too. */
function OtherVoices() {
	const { t } = useTranslation();
	const { onNavigateToSection } = useSettingsPage();
	// How system audio can be captured depends on the platform, and that decides whether speakers
	// can be told apart at all.
	const { systemAudioStrategy } = usePlatformCapabilities().capabilities.audio;
	const isOn = useSettingsStore((state) => state.speakerDiarizationEnabled);
	// Called before the early return below, as hooks must run at each render.
	const { granted, status, request } = useSystemAudioPermission();
	const isPossible = canSpeakerDictationLabel(systemAudioStrategy);
	// Asks for access only when it would help: the platform can do it, the feature is on, and
	// access is known to be missing. While the status is still "unknown" the code goes on and
	// shows "Active", so no request flashes up before the answer.
	if (isPossible && isOn && !granted && status !== "unknown") {
		return (
			<Banner
				icon={AudioLines}
				tone="quiet"
				className="mt-3"
				actions={
					<Button size="sm" onClick={() => void request()}>
						{t("notes.onboarding.systemAudio.grant")}
					</Button>
				}
			>
				<b>{t("settingsPage.general.dictationDestination.speakerModeAvailable")}</b>
				<p className="text-sm text-muted">{t("upcoming.systemAudioRequired")}</p>
			</Banner>
		);
	}
	// What the platform can't do comes first, whatever the setting says. Possible and on gives
	// "Active", possible and off gives "Available". The word is also the end of the translation
	// keys, as in speakerModeActive and speakerModeActiveDescription, so renaming one means
	// renaming those.
	const state = !isPossible ? "Unavailable" : isOn ? "Active" : "Available";
	// Only "Available" has a button, which leads to the page where the feature is turned on.
	return (
		<Banner
			icon={AudioLines}
			tone={state === "Active" ? "primary" : "quiet"}
			className="mt-3"
			actions={
				state === "Available" && (
					<Button size="sm" onClick={() => onNavigateToSection("modelSelection")}>
						{t("settings.meeting.speakerDetection.title")}
					</Button>
				)
			}
		>
			<b>{t(`settingsPage.general.dictationDestination.speakerMode${state}`)}</b>
			<p className="text-sm text-muted">
				{t(`settingsPage.general.dictationDestination.speakerMode${state}Description`)}
			</p>
		</Banner>
	);
}
