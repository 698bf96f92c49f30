/*
 * Draws the general settings page, from appearance to clipboard, and places the panels for note
 * files and the microphone among its own groups. The page keeps no state: its controls show values
 * from the shared settings and hand changes straight to the matching setters. The login item is
 * the exception, since its truth lies with the operating system; a small component asks for it
 * through the bridge, holds the answer locally and changes it only after the bridge has reported
 * success.
 */
import { Monitor, Moon, Sun } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import type { UiLanguage } from "#locales/uiLanguages.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { SettingGroup, SettingRow, ToggleRow } from "#renderer/ui/Rows.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { Select, type SelectOption } from "#renderer/ui/Select.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { MicrophonePanel } from "./MicrophonePanel.tsx";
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

export function PreferencesPage() {
	const { t } = useTranslation();
	// One settings object feeds the whole page. The controls are controlled ones, so a click shows
	// once the setter has changed the settings and the page is drawn again with the new value.
	const settings = useSettings();
	// Select hands back a plain string, so the start position is cast to the setting's type. The
	// compiler can't check that cast: an option added there must also be a value the setting
	// allows. The two language pickers differ on purpose in what they are given: the interface one
	// is limited to the languages listed above, the transcription one gets no options and falls
	// back on the selector's own. On Linux the login switch isn't mounted at all, so the bridge
	// isn't asked about it either.
	return (
		<>
			<SettingGroup
				title={t("settingsPage.general.appearance.title")}
				description={t("settingsPage.general.appearance.description")}
			>
				<SettingRow
					label={t("settingsPage.general.appearance.theme")}
					description={t("settingsPage.general.appearance.themeDescription")}
				>
					<Segmented
						label={t("settingsPage.general.appearance.theme")}
						value={settings.theme}
						onChange={settings.setTheme}
						segments={[
							{ value: "light", label: t("settingsPage.general.appearance.light"), icon: Sun },
							{ value: "dark", label: t("settingsPage.general.appearance.dark"), icon: Moon },
							{ value: "auto", label: t("settingsPage.general.appearance.auto"), icon: Monitor },
						]}
					/>
				</SettingRow>
			</SettingGroup>

			<NoteFilesPanel />

			<SettingGroup
				title={t("settingsPage.general.floatingIcon.title")}
				description={t("settingsPage.general.floatingIcon.description")}
			>
				<ToggleRow
					label={t("settingsPage.general.floatingIcon.autoHide")}
					description={t("settingsPage.general.floatingIcon.autoHideDescription")}
					checked={settings.floatingIconAutoHide}
					onChange={settings.setFloatingIconAutoHide}
				/>
				<SettingRow
					label={t("settingsPage.general.floatingIcon.size")}
					description={t("settingsPage.general.floatingIcon.sizeDescription")}
				>
					<Segmented
						label={t("settingsPage.general.floatingIcon.size")}
						value={settings.overlaySize}
						onChange={settings.setOverlaySize}
						segments={[
							{ value: "small", label: t("settingsPage.general.floatingIcon.sizeCompact") },
							{ value: "medium", label: t("settingsPage.general.floatingIcon.sizeDefault") },
							{ value: "large", label: t("settingsPage.general.floatingIcon.sizeLarge") },
						]}
					/>
				</SettingRow>
				<SettingRow
					label={t("settingsPage.general.floatingIcon.startPosition")}
					description={t("settingsPage.general.floatingIcon.startPositionDescription")}
				>
					<Select
						className="w-42"
						label={t("settingsPage.general.floatingIcon.startPosition")}
						value={settings.panelStartPosition}
						onChange={(position) =>
							settings.setPanelStartPosition(position as typeof settings.panelStartPosition)
						}
						options={[
							{ value: "bottom-right", label: t("settingsPage.general.floatingIcon.bottomRight") },
							{ value: "center", label: t("settingsPage.general.floatingIcon.center") },
							{ value: "bottom-left", label: t("settingsPage.general.floatingIcon.bottomLeft") },
						]}
					/>
				</SettingRow>
			</SettingGroup>

			<SettingGroup
				title={t("settings.language.sectionTitle")}
				description={t("settings.language.sectionDescription")}
			>
				<SettingRow label={t("settings.language.uiLabel")} description={t("settings.language.uiDescription")}>
					<LanguageSelector
						className="w-42"
						label={t("settings.language.uiLabel")}
						value={settings.uiLanguage}
						onChange={settings.setUiLanguage}
						options={INTERFACE_LANGUAGES}
					/>
				</SettingRow>
				<SettingRow
					label={t("settings.language.transcriptionLabel")}
					description={t("settings.language.transcriptionDescription")}
				>
					<LanguageSelector
						className="w-42"
						label={t("settings.language.transcriptionLabel")}
						value={settings.preferredLanguage}
						onChange={settings.setPreferredLanguage}
					/>
				</SettingRow>
			</SettingGroup>

			<SettingGroup
				title={t("settingsPage.general.startup.title")}
				description={t("settingsPage.general.startup.description")}
			>
				{getCachedPlatform() !== "linux" && <LaunchAtLogin />}
				<ToggleRow
					label={t("settingsPage.general.startup.startMinimized")}
					description={t("settingsPage.general.startup.startMinimizedDescription")}
					checked={settings.startMinimized}
					onChange={settings.setStartMinimized}
				/>
			</SettingGroup>

			<MicrophonePanel />

			<SettingGroup title={t("settingsPage.general.clipboard.title")}>
				<ToggleRow
					label={t("settingsPage.general.clipboard.autoPaste")}
					description={t("settingsPage.general.clipboard.autoPasteDescription")}
					checked={settings.autoPasteEnabled}
					onChange={settings.setAutoPasteEnabled}
				/>
				<ToggleRow
					label={t("settingsPage.general.clipboard.keepInClipboard")}
					description={t("settingsPage.general.clipboard.keepInClipboardDescription")}
					checked={settings.keepTranscriptionInClipboard}
					onChange={settings.setKeepTranscriptionInClipboard}
				/>
			</SettingGroup>
		</>
	);
}

/** Kept by the system, not by us: shown as it is there. */
function LaunchAtLogin() {
	const { t } = useTranslation();
	// Off until the system has answered, and still off if the question fails. The value is a copy
	// for display; nothing here writes it to the settings.
	const [isOn, setIsOn] = useState(false);
	// Locks the switch while a change is under way, so that a second click can't start another
	// request whose answer might arrive in the wrong order.
	const [isBusy, setIsBusy] = useState(false);
	useEffect(() => {
		// Asked once, when the component mounts. A login item changed in the system while the page
		// stays open shows the next time this is mounted.
		inBackground(logger, "The login item", async () => setIsOn(await bridge.getAutoStartEnabled()));
	}, []);
	// The switch doesn't run ahead of the system. Turning it on from off leaves isOn at false and
	// the switch disabled during the request; success then sets isOn to true, while a failure
	// leaves it at false and writes to the log.
	const change = async (next: boolean) => {
		setIsBusy(true);
		// settle turns the outcome into an answer with success or error, so a failed request
		// doesn't throw here and the next line is still reached. Without that, a failure would
		// leave the switch disabled.
		const answer = await settle(bridge.setAutoStartEnabled(next));
		setIsBusy(false);
		// The value that was asked for is taken over without reading the system again.
		if (answer.success) setIsOn(next);
		else logger.error("Failed to set auto-start", answer.error, "settings");
	};
	// The handler drops the promise on purpose: change deals with a failed request itself, and the
	// row has no use for the result.
	return (
		<ToggleRow
			label={t("settingsPage.general.startup.launchAtLogin")}
			description={t("settingsPage.general.startup.launchAtLoginDescription")}
			checked={isOn}
			disabled={isBusy}
			onChange={(next) => void change(next)}
		/>
	);
}
