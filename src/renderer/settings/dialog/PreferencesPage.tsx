import { Monitor, Moon, Sun } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { SUPPORTED_UI_LANGUAGES } from "#locales/uiLanguages.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { Panel, SectionHead, SettingRow } from "#renderer/ui/Rows.tsx";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { Toggle } from "#renderer/ui/Toggle.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { MicrophonePanel } from "./MicrophonePanel.tsx";
import { NoteFilesPanel } from "./NoteFilesPanel.tsx";

/** Each language under its own name. */
const interfaceLanguages = SUPPORTED_UI_LANGUAGES.map((code) => ({
	value: code,
	label: new Intl.DisplayNames(code, { type: "language" }).of(code) ?? code,
}));

export function PreferencesPage() {
	const { t } = useTranslation();
	const settings = useSettingsStore();
	return (
		<>
			<SectionHead
				title={t("settingsPage.general.appearance.title")}
				description={t("settingsPage.general.appearance.description")}
			/>
			<Panel>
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
			</Panel>

			<NoteFilesPanel />

			<SectionHead
				title={t("settingsPage.general.floatingIcon.title")}
				description={t("settingsPage.general.floatingIcon.description")}
			/>
			<Panel>
				<SettingRow
					label={t("settingsPage.general.floatingIcon.autoHide")}
					description={t("settingsPage.general.floatingIcon.autoHideDescription")}
				>
					<Toggle
						aria-label={t("settingsPage.general.floatingIcon.autoHide")}
						checked={settings.floatingIconAutoHide}
						onChange={settings.setFloatingIconAutoHide}
					/>
				</SettingRow>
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
			</Panel>

			<SectionHead
				title={t("settings.language.sectionTitle")}
				description={t("settings.language.sectionDescription")}
			/>
			<Panel>
				<SettingRow label={t("settings.language.uiLabel")} description={t("settings.language.uiDescription")}>
					<Select
						className="w-42"
						label={t("settings.language.uiLabel")}
						value={settings.uiLanguage}
						onChange={settings.setUiLanguage}
						options={interfaceLanguages}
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
			</Panel>

			<MicrophonePanel />

			<SectionHead title={t("settingsPage.general.soundEffects.title")} />
			<Panel>
				<SettingRow
					label={t("settingsPage.general.soundEffects.dictationSounds")}
					description={t("settingsPage.general.soundEffects.dictationSoundsDescription")}
				>
					<Toggle
						aria-label={t("settingsPage.general.soundEffects.dictationSounds")}
						checked={settings.audioCuesEnabled}
						onChange={settings.setAudioCuesEnabled}
					/>
				</SettingRow>
			</Panel>

			<SectionHead title={t("settingsPage.general.clipboard.title")} />
			<Panel>
				<SettingRow
					label={t("settingsPage.general.clipboard.autoPaste")}
					description={t("settingsPage.general.clipboard.autoPasteDescription")}
				>
					<Toggle
						aria-label={t("settingsPage.general.clipboard.autoPaste")}
						checked={settings.autoPasteEnabled}
						onChange={settings.setAutoPasteEnabled}
					/>
				</SettingRow>
				<SettingRow
					label={t("settingsPage.general.clipboard.keepInClipboard")}
					description={t("settingsPage.general.clipboard.keepInClipboardDescription")}
				>
					<Toggle
						aria-label={t("settingsPage.general.clipboard.keepInClipboard")}
						checked={settings.keepTranscriptionInClipboard}
						onChange={settings.setKeepTranscriptionInClipboard}
					/>
				</SettingRow>
			</Panel>

			<SectionHead
				title={t("settingsPage.general.startup.title")}
				description={t("settingsPage.general.startup.description")}
			/>
			<Panel>
				<SettingRow
					label={t("settingsPage.general.startup.launchAtLogin")}
					description={t("settingsPage.general.startup.launchAtLoginDescription")}
				>
					<LaunchAtLogin label={t("settingsPage.general.startup.launchAtLogin")} />
				</SettingRow>
				<SettingRow
					label={t("settingsPage.general.startup.startMinimized")}
					description={t("settingsPage.general.startup.startMinimizedDescription")}
				>
					<Toggle
						aria-label={t("settingsPage.general.startup.startMinimized")}
						checked={settings.startMinimized}
						onChange={settings.setStartMinimized}
					/>
				</SettingRow>
			</Panel>
		</>
	);
}

/** Kept by the system, not by us: shown as it is there. */
function LaunchAtLogin({ label }: { label: string }) {
	const [isOn, setIsOn] = useState(false);
	useEffect(() => {
		inBackground(logger, "The login item", async () =>
			setIsOn((await bridge.getAutoStartEnabled?.()) ?? false),
		);
	}, []);
	const change = async (next: boolean) => {
		const request = bridge.setAutoStartEnabled?.(next);
		if (request && (await settle(request)).success) setIsOn(next);
	};
	return <Toggle aria-label={label} checked={isOn} onChange={(next) => void change(next)} />;
}
