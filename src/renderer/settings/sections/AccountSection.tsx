/*
 * Renders a fixed group with one row and a warning badge, which say that accounts aren't
 * configured and their features are disabled. It takes no props and reads no settings; its texts
 * are all translations.
 */
import { useTranslation } from "react-i18next";
import { Badge } from "#renderer/ui/Marks.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";

/** A build without an address to sign in to has no accounts. */
export function AccountSection() {
	const { t } = useTranslation();
	return (
		<SettingGroup
			title={t("settingsPage.account.title")}
			description={t("settingsPage.account.notConfigured")}
		>
			<SettingRow
				label={t("settingsPage.account.featuresDisabled")}
				description={t("settingsPage.account.featuresDisabledDescription")}
			>
				<Badge tone="warning">{t("settingsPage.account.disabled")}</Badge>
			</SettingRow>
		</SettingGroup>
	);
}
