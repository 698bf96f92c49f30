import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { useUpdater } from "#renderer/updates/useUpdater.ts";
import { useSettingsPage } from "./settingsPageState.ts";

const PATIENCE_MS = 10_000;

/** Says in every section what becomes of an update. A part of its own: each step of a download draws it anew. */
export function UpdateAlerts(): null {
	const { t } = useTranslation();
	const { showAlertDialog } = useSettingsPage();
	const { error, isInstalling, clearError } = useUpdater();
	useEffect(() => {
		if (!error) return;
		showAlertDialog({
			title: t("settingsPage.general.updates.dialogs.updateError.title"),
			description: t("settingsPage.general.updates.dialogs.updateError.description"),
		});
		clearError();
	}, [error, clearError, showAlertDialog, t]);
	useEffect(() => {
		if (!isInstalling) return;
		const almost = () =>
			showAlertDialog({
				title: t("settingsPage.general.updates.dialogs.almostThere.title"),
				description: t("settingsPage.general.updates.dialogs.almostThere.description"),
			});
		const timer = setTimeout(almost, PATIENCE_MS);
		return () => clearTimeout(timer);
	}, [isInstalling, showAlertDialog, t]);
	return null;
}
