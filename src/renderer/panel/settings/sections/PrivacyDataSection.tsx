/*
 * Puts together the storage mode, the time that recordings are kept, the space they take and the
 * system permissions. The parts share no state of their own: they meet in the settings store and
 * in the page's dialogs and running tasks from useSettingsPage. Whatever deletes recordings is
 * confirmed there first, and a deletion is judged by reading the usage again. A changed number of
 * days also makes the usage be read anew.
 */
import type { ParseKeys } from "i18next";
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { forgetSpoken } from "#renderer/notices/notificationStore.ts";
import { PermissionList } from "#renderer/onboarding/permissions/PermissionList.tsx";
import { usePermissions } from "#renderer/onboarding/permissions/usePermissions.ts";
import { useSystemAudioPermission } from "#renderer/onboarding/permissions/useSystemAudioPermission.ts";
import { SettingSwitch } from "#renderer/panel/settings/rows/SettingRows.tsx";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SectionHead, SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useText } from "#renderer/ui/useText.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { StorageModePanel } from "./StorageModePanel.tsx";

/** By days. */
const AUDIO_RETENTION_LABEL_KEYS = {
	1: "settingsPage.privacy.audioRetentionOneDay",
	3: "settingsPage.privacy.audioRetentionThreeDays",
	7: "settingsPage.privacy.audioRetentionSevenDays",
} as const satisfies Record<number, ParseKeys>;

/** Where the user's data lies, for how long, and what the system lets the application do. */
export function PrivacyDataSection() {
	return (
		<>
			<StorageModePanel />
			<AudioRetention />
			<div className="panel mt-6">
				<SettingSwitch name="dataRetentionEnabled" text="settingsPage.privacy.dataRetention" />
			</div>
			<PermissionsPart />
		</>
	);
}

/**
 * The Select always shows the stored number of days. A choice reaches the store either at once or
 * through the confirmation, so a dismissed dialog leaves the old value on show.
 */
function AudioRetention() {
	const { t } = useTranslation();
	const say = useText();
	const days = useSettingsStore((state) => state.audioRetentionDays);
	const setDays = useSettingsStore((state) => state.setAudioRetentionDays);
	const { showConfirmDialog } = useSettingsPage();
	const offered = Object.keys(AUDIO_RETENTION_LABEL_KEYS).map(Number);
	// The stored value must be among the options or the Select would have nothing to show for it:
	// 5 gives 1, 3, 5, 7, while 3 is already there and the Set drops the double. The sort compares
	// numbers, as the default one would compare text.
	const choices = [...new Set([...offered, days])].toSorted((one, other) => one - other); // the account may say 5
	const labelOf = (count: number) => {
		// The cast admits numbers without a label of their own: 7 finds its key, 5 finds none and
		// gets the general text with its count.
		const label = (AUDIO_RETENTION_LABEL_KEYS as Partial<Record<number, ParseKeys>>)[count];
		return label ? say(label) : t("settingsPage.privacy.audioRetentionDays", { count });
	};
	/** A slip would cost days of recordings, which the former choice doesn't bring back. */
	const choose = async (chosen: number) => {
		// The count is asked for the new number of days before anything is stored. With 0 there is
		// nothing to lose and the choice is taken without a question; otherwise the dialog names
		// how many recordings are at stake.
		const recordings = await bridge.countExpiredAudio(chosen);
		if (recordings === 0) return setDays(chosen);
		showConfirmDialog({
			title: `${t("settingsPage.privacy.audioRetention")}: ${labelOf(chosen)}`,
			description: t("settingsPage.privacy.audioRetentionConfirm", { recordings }),
			variant: "destructive",
			onConfirm: () => setDays(chosen),
		});
	};
	return (
		<SettingGroup
			id="settings-audio-retention"
			title={t("settingsPage.privacy.audioRetention")}
			description={t("settingsPage.privacy.audioRetentionDescription")}
		>
			<SettingRow label={t("settingsPage.privacy.audioRetention")}>
				<Select
					className="w-50"
					value={String(days)}
					onChange={(chosen) => inBackground(logger, "Another audio retention", choose(Number(chosen)))}
					options={choices.map((count) => ({ value: String(count), label: labelOf(count) }))}
				/>
			</SettingRow>
			<StorageUsage key={days} />
		</SettingGroup>
	);
}

/**
 * The parent gives this row the days as its key, so another retention mounts it afresh and the
 * effect reads the usage again. Without that key the numbers would stay as they were at the first
 * reading.
 */
function StorageUsage() {
	const { t, i18n } = useTranslation();
	const { toast } = useToast();
	const { run, running, showConfirmDialog, showAlertDialog } = useSettingsPage();
	const [{ fileCount, totalBytes }, setUsage] = useState({ fileCount: 0, totalBytes: 0 });
	// Serves both the first reading and the check after a deletion, which is why it returns the
	// count as well as storing it: the state set here can't be read back in the same call. The
	// empty dependency list keeps the function the same, so the effect runs once per mount.
	const read = useCallback(async () => {
		const usage = await bridge.getAudioStorageUsage();
		setUsage(usage);
		return usage.fileCount;
	}, []);
	useEffect(() => inBackground(logger, "Reading the space that recordings take", read), [read]);

	const clear = async () => {
		await settle(bridge.deleteAllAudio()); // how it went is seen by what is left
		forgetSpoken();
		// A failed reading gives null, which is not 0: when it can't be known that everything is
		// gone, the error dialog comes and not the success toast. The same goes for even one file
		// left.
		const left = await read().catch(() => null);
		if (left === 0)
			toast({
				title: t("settingsPage.privacy.clearAllAudio"),
				description: t("settingsPage.privacy.audioStorageEmpty"),
				variant: "success",
			});
		else
			showAlertDialog({
				title: t("common.error"),
				description: t("settingsPage.privacy.clearAllAudioFailed"),
			});
	};
	const ask = () =>
		showConfirmDialog({
			title: t("settingsPage.privacy.clearAllAudio"),
			description: t("settingsPage.privacy.clearAllAudioConfirm"),
			variant: "destructive",
			// Running under "clearAudio" is what makes the button below busy until the deletion
			// and the second reading are over.
			onConfirm: () => void run("clearAudio", clear),
		});
	return (
		<SettingRow
			label={t("settingsPage.privacy.audioStorageUsage")}
			description={
				fileCount > 0
					? t("settingsPage.privacy.audioStorageFiles", {
							count: fileCount,
							size: formatBytes(totalBytes, 2, i18n.language),
						})
					: t("settingsPage.privacy.audioStorageEmpty")
			}
		>
			<Button size="sm" look="outline-danger" isBusy={running.includes("clearAudio")} onClick={ask}>
				{t("settingsPage.privacy.clearAllAudio")}
			</Button>
		</SettingRow>
	);
}

/**
 * The list of permissions and the reset button work on the same permissions object, so a request
 * made from the button concerns the state that the list shows. The troubleshooting group is drawn
 * only where the platform's capabilities ask for it.
 */
function PermissionsPart() {
	const { t } = useTranslation();
	const { showAlertDialog, showConfirmDialog } = useSettingsPage();
	const permissions = usePermissions(showAlertDialog);
	const systemAudio = useSystemAudioPermission();
	const { showAccessibility } = usePlatformCapabilities().capabilities.permissions;
	// The common start of four text keys: title and description for the dialog, label and
	// rowDescription for the row.
	const reset = "settingsPage.permissions.resetAccessibility";
	const askToReset = () =>
		showConfirmDialog({
			title: t(`${reset}.title`),
			description: t(`${reset}.description`),
			onConfirm: () => void permissions.requestAccessibilityPermission(),
		});
	return (
		<>
			<SectionHead
				id="settings-permissions"
				title={t("settingsPage.permissions.title")}
				description={t("settingsPage.permissions.description")}
			/>
			<PermissionList permissions={permissions} systemAudio={systemAudio} texts="settingsPage.permissions" />
			{showAccessibility && (
				<div className="mt-6">
					<SettingGroup title={t("settingsPage.permissions.troubleshootingTitle")}>
						<SettingRow label={t(`${reset}.label`)} description={t(`${reset}.rowDescription`)}>
							<Button size="sm" onClick={askToReset}>
								{t("settingsPage.permissions.troubleshoot")}
							</Button>
						</SettingRow>
					</SettingGroup>
				</div>
			)}
		</>
	);
}
