/*
 * Lays out the general settings: appearance, note files, floating icon, languages, startup,
 * microphone, clipboard and pasting under Wayland. Most rows name a setting and a translation key
 * and leave reading and writing to the shared row components. Launching at login is the exception.
 * The system holds that value, so its row asks the main process for it, keeps a copy in its own
 * state and changes the copy only after the system has agreed.
 */
import { Monitor, Moon, Sun } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import type { UiLanguage } from "#locales/uiLanguages.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { MicrophoneSelector } from "#renderer/panel/settings/machine/MicrophoneSelector.tsx";
import { WaylandPasteSetup } from "#renderer/panel/settings/machine/WaylandPasteSetup.tsx";
import {
	SettingControl,
	SettingSegmented,
	SettingSelect,
	SettingSwitch,
} from "#renderer/panel/settings/rows/SettingRows.tsx";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { SettingGroup, ToggleRow } from "#renderer/ui/Rows.tsx";
import type { SelectOption } from "#renderer/ui/Select.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { NoteFilesPanel } from "./NoteFilesPanel.tsx";

/** Each language under its own name. */
const INTERFACE_LANGUAGES: readonly (SelectOption & { value: UiLanguage })[] = [
	{ value: "en", label: "English", flag: "🇺🇸" },
	{ value: "es", label: "Español", flag: "🇪🇸" },
	{ value: "fr", label: "Français", flag: "🇫🇷" },
	{ value: "de", label: "Deutsch", flag: "🇩🇪" },
	{ value: "pt", label: "Português", flag: "🇵🇹" },
	{ value: "it", label: "Italiano", flag: "🇮🇹" },
	{ value: "ru", label: "Русский", flag: "🇷🇺" },
	{ value: "ja", label: "日本語", flag: "🇯🇵" },
	{ value: "zh-CN", label: "简体中文", flag: "🇨🇳" },
	{ value: "zh-TW", label: "繁體中文", flag: "🇹🇼" },
];

/**
 * The ids on the groups are places to scroll to, so changing one means changing whatever refers to
 * it. In the rows, name picks the setting, and the keys of choices are the values that get stored:
 * picking "Compact" stores "small". The two language rows share one selector: the interface offers
 * just the ten languages in INTERFACE_LANGUAGES, while the language spoken uses the selector's own
 * list. On Linux the row for launching at login is left out.
 */
export function GeneralSection() {
	const { t } = useTranslation();
	// A fragment rather than an element, so the groups become direct children of whatever holds
	// the page and take their spacing from there.
	return (
		<>
			<SettingGroup
				id="settings-appearance"
				title={t("settingsPage.general.appearance.title")}
				description={t("settingsPage.general.appearance.description")}
			>
				<SettingSegmented
					name="theme"
					text="settingsPage.general.appearance.theme"
					choices={{
						light: "settingsPage.general.appearance.light",
						dark: "settingsPage.general.appearance.dark",
						auto: "settingsPage.general.appearance.auto",
					}}
					icons={{ light: Sun, dark: Moon, auto: Monitor }}
				/>
			</SettingGroup>

			<NoteFilesPanel />

			<SettingGroup
				id="settings-floating-icon"
				title={t("settingsPage.general.floatingIcon.title")}
				description={t("settingsPage.general.floatingIcon.description")}
			>
				<SettingSwitch name="floatingIconAutoHide" text="settingsPage.general.floatingIcon.autoHide" />
				<SettingSegmented
					name="overlaySize"
					text="settingsPage.general.floatingIcon.size"
					choices={{
						small: "settingsPage.general.floatingIcon.sizeCompact",
						medium: "settingsPage.general.floatingIcon.sizeDefault",
						large: "settingsPage.general.floatingIcon.sizeLarge",
					}}
				/>
				<SettingSelect
					name="panelStartPosition"
					text="settingsPage.general.floatingIcon.startPosition"
					choices={{
						"bottom-right": "settingsPage.general.floatingIcon.bottomRight",
						center: "settingsPage.general.floatingIcon.center",
						"bottom-left": "settingsPage.general.floatingIcon.bottomLeft",
					}}
				/>
			</SettingGroup>

			<SettingGroup
				id="settings-language"
				title={t("settings.language.sectionTitle")}
				description={t("settings.language.sectionDescription")}
			>
				<SettingControl name="uiLanguage" text="settings.language.uiLabel">
					{(control) => <LanguageSelector {...control} options={INTERFACE_LANGUAGES} />}
				</SettingControl>
				<SettingControl name="preferredLanguage" text="settings.language.transcriptionLabel">
					{(control) => <LanguageSelector {...control} />}
				</SettingControl>
			</SettingGroup>

			<SettingGroup
				id="settings-startup"
				title={t("settingsPage.general.startup.title")}
				description={t("settingsPage.general.startup.description")}
			>
				{getCachedPlatform() !== "linux" && <LaunchAtLogin />}
				<SettingSwitch name="startMinimized" text="settingsPage.general.startup.startMinimized" />
			</SettingGroup>

			<MicrophoneSelector />

			<SettingGroup id="settings-clipboard" title={t("settingsPage.general.clipboard.title")}>
				<SettingSwitch name="autoPasteEnabled" text="settingsPage.general.clipboard.autoPaste" />
				<SettingSwitch
					name="keepTranscriptionInClipboard"
					text="settingsPage.general.clipboard.keepInClipboard"
				/>
			</SettingGroup>

			<WaylandPasteSetup />
		</>
	);
}

/** Kept by the system, not by us: shown as it is there. */
function LaunchAtLogin() {
	const { t } = useTranslation();
	const [isOn, setIsOn] = useState(false);
	// True from the start, so the switch shows that its position isn't known yet.
	const [isBusy, setIsBusy] = useState(true);
	// Asked once when the row appears. A change made in the system's own settings afterwards shows
	// when the row is mounted again.
	useEffect(() => {
		inBackground(logger, "The login item", async () => {
			// The finally ends the busy state whether the question succeeds or fails. After a
			// failure setIsOn isn't reached, so the switch stays off and the error goes to
			// inBackground.
			setIsOn(await bridge.getAutoStartEnabled().finally(() => setIsBusy(false)));
		});
	}, []);
	const change = async (next: boolean) => {
		// Marks the row as busy before the request, so the wait is visible from the click on.
		setIsBusy(true);
		const answer = await settle(bridge.setAutoStartEnabled(next));
		// Cleared before the answer is looked at, so a refusal can't leave the row busy.
		setIsBusy(false);
		// The switch moves only after success. Turned on from off and refused, it still shows off,
		// which is what the system has. The failure goes to the log and not to a dialog.
		if (answer.success) setIsOn(next);
		else logger.error("Failed to set auto-start", answer.error, "settings");
	};
	// The switch is controlled: it shows isOn, not the click, so it can't get ahead of the system.
	return (
		<ToggleRow
			label={t("settingsPage.general.startup.launchAtLogin")}
			description={t("settingsPage.general.startup.launchAtLoginDescription")}
			checked={isOn}
			isBusy={isBusy}
			onChange={(next) => void change(next)}
		/>
	);
}
