/*
 * Shows where models are stored and offers two deletions: that of all models and a reset of the
 * whole application. Each goes the same way: a confirmation, then a task run under its own key,
 * which keeps its button busy, then a dialog that tells success from failure. Failures are also
 * logged with the answers received. Before the reset is confirmed, the user is told which note
 * folders of their own will stay.
 */
import type { TFunction } from "i18next";
import { FolderOpen } from "lucide-react";
import { useTranslation } from "react-i18next";
import { signOutAccount } from "#renderer/account/authProvider.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { MODELS_CLEARED } from "#renderer/catalogue/useModelDownload.ts";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { settle } from "#utils/lib/settle.ts";
import { useOpener } from "./useOpener.ts";

const text = "settingsPage.developer";

/** A folder that the user has chosen is theirs: what a deletion of everything leaves there. */
export async function filesThatStay(t: TFunction): Promise<string> {
	const folders = await bridge.noteFilesGetChosenFolders().catch(() => []); // the question comes all the same
	// Several folders are named in one sentence, parted by commas. With none the result is empty
	// text, so the caller has no sentence to add.
	const path = folders.join(", ");
	return path && t(`${text}.filesStay`, { path });
}

/** What this computer keeps for the application, and how to get rid of it. */
export function DataManagement({ id }: { id: string | undefined }) {
	const { t } = useTranslation();
	const { run, running, showConfirmDialog, showAlertDialog } = useSettingsPage();
	const open = useOpener();
	// Meant for reading only: it appears in the row and in the question, while opening and
	// deleting go through the bridge without it.
	const modelCacheDisplayPath =
		getCachedPlatform() === "win32" ? "%USERPROFILE%\\.cache\\orvasi" : "~/.cache/orvasi";

	// All three deletions are started before the first is awaited, so they run side by side and
	// none waits for another's result.
	const removeModels = async () => {
		const requests = [
			bridge.deleteAllWhisperModels(),
			bridge.deleteAllParakeetModels(),
			bridge.modelDeleteAll(),
		];
		const answers = await Promise.all(requests.map((request) => settle<{ success: boolean }>(request)));
		dispatchEvent(new Event(MODELS_CLEARED)); // some may be gone even if others are not
		// One failure is enough: if two of the three succeed, the dialog still reports a failure,
		// and the log holds all three answers in the order of the requests.
		const hasFailed = answers.some(({ success }) => !success);
		if (hasFailed) logger.error("Models are left", answers, "settings");
		const result = hasFailed ? "failed" : "success";
		showAlertDialog({
			title: t(`${text}.removeModels.${result}Title`),
			description: t(`${text}.removeModels.${result}Description`),
		});
	};
	const confirmRemoveModels = () =>
		showConfirmDialog({
			title: t(`${text}.removeModels.title`),
			description: t(`${text}.removeModels.description`, { path: modelCacheDisplayPath }),
			confirmText: t(`${text}.removeModels.confirmText`),
			variant: "destructive",
			onConfirm: () => void run("removeModels", removeModels),
		});

	// Signing out is awaited before the cleanup starts; should it throw, cleanupApp isn't called.
	// The cleanup's answer alone decides between the two dialogs.
	const resetAllData = async () => {
		await signOutAccount();
		const answer = await settle(bridge.cleanupApp());
		if (!answer.success) logger.error("The reset is incomplete", answer, "settings");
		const result = answer.success ? "success" : "failed";
		showAlertDialog({
			title: t(`${text}.resetAll.${result}Title`),
			description: t(`${text}.resetAll.${result}Description`),
		});
	};
	// The folders are fetched anew at each click and before the dialog opens, so the question
	// names those chosen at that moment. Nothing is deleted until onConfirm.
	const confirmResetAllData = async () =>
		showConfirmDialog({
			title: t(`${text}.resetAll.title`),
			description: joinSentences(t(`${text}.resetAll.description`), await filesThatStay(t)),
			confirmText: t(`${text}.resetAll.confirmText`),
			variant: "destructive",
			onConfirm: () => void run("resetApp", resetAllData),
		});

	// Kept by name because it does two things: it makes the button busy and changes its text from
	// "clearCache" to "removing".
	const isRemoving = running.includes("removeModels");
	return (
		<>
			<SettingGroup
				id={id}
				title={t(`${text}.dataManagementTitle`)}
				description={t(`${text}.dataManagementDescription`)}
			>
				<SettingRow label={t(`${text}.modelCache`)} description={modelCacheDisplayPath}>
					<span className="flex flex-wrap gap-2">
						<Button size="sm" icon={FolderOpen} onClick={() => void open(bridge.openWhisperModelsFolder())}>
							{t(`${text}.open`)}
						</Button>
						<Button size="sm" look="outline-danger" isBusy={isRemoving} onClick={confirmRemoveModels}>
							{t(`${text}.${isRemoving ? "removing" : "clearCache"}`)}
						</Button>
					</span>
				</SettingRow>
			</SettingGroup>
			<div className="panel mt-3">
				<SettingRow label={t(`${text}.resetAppData`)} description={t(`${text}.resetAppDataDescription`)}>
					<Button
						size="sm"
						look="outline-danger"
						isBusy={running.includes("resetApp")}
						onClick={() => void confirmResetAllData()}
					>
						{t("common.reset")}
					</Button>
				</SettingRow>
			</div>
		</>
	);
}
