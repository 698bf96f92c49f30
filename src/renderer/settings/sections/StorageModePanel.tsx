import { useTranslation } from "react-i18next";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";

/** Without an address to sign in to there is no other place for the data than this device. */
export function StorageModePanel() {
	const { t } = useTranslation();
	return (
		<SettingGroup
			id="settings-privacy"
			title={t("settingsPage.privacy.title")}
			description={t("settingsPage.privacy.description")}
		>
			<SettingRow
				label={t("settingsPage.privacy.storageMode")}
				description={t("settingsPage.account.notConfigured")}
			>
				<Select
					className="w-50"
					isDisabled
					value="local"
					onChange={() => {}}
					options={[{ value: "local", label: t("settingsPage.privacy.localOnly") }]}
				/>
			</SettingRow>
		</SettingGroup>
	);
}
