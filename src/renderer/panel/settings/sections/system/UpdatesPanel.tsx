/*
 * Shows the running version and leads through checking, downloading and installing a newer one.
 * The updater's status is boiled down to one state, which picks the description and the badge,
 * while the buttons depend on finer flags beside it. A download goes first to the manual way,
 * which may take over with its dialog, and an install is confirmed in the dialog of the settings
 * page. Release notes are added below when there are any.
 */
import { Download, RefreshCw, RotateCw } from "lucide-react";
import { useTranslation } from "react-i18next";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { MarkdownRenderer } from "#renderer/ui/MarkdownRenderer.tsx";
import { Badge, Progress } from "#renderer/ui/Marks.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { ManualUpdateDialog } from "#renderer/updates/ManualUpdateDialog.tsx";
import { readReleaseNotes } from "#renderer/updates/ReleaseNotes.tsx";
import { useManualUpdate } from "#renderer/updates/useManualUpdate.ts";
import { useUpdater } from "#renderer/updates/useUpdater.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

const text = "settingsPage.general.updates";
/**
 * The key of an entry is also the key of its badge text under `badges`, and `description` is a key
 * directly under `text`. A new state needs both texts.
 */
const STATES = {
	dev: { description: "devMode", tone: "warning" },
	required: { description: "requiredUpdate", tone: "danger" },
	update: { description: "newVersionAvailable", tone: "success" },
	latest: { description: "latestVersion", tone: "outline" },
	none: { description: "withoutSource", tone: "outline" },
} as const;

/** The version, and the way to a newer one. What fails is told by the page, whichever section is shown then. */
export function UpdatesPanel({ appVersion }: { appVersion: string }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { showConfirmDialog } = useSettingsPage();
	const updater = useUpdater();
	const { status, info, forceUpdate, isChecking, isDownloading, isInstalling, downloadProgress } = updater;
	const manual = useManualUpdate();
	// A status that says nothing of a source counts as having one; an explicit false is needed to
	// get to "none".
	const { isDevelopment, updateAvailable, updateDownloaded, hasSource = true } = status;
	// In development nothing is offered, even if the status reports an update.
	const isOffered = !isDevelopment && (updateAvailable || updateDownloaded);
	const quiet = hasSource ? "latest" : "none";
	// The order decides: development beats a required update, which beats an offered one. With
	// `forceUpdate` and `updateAvailable` both true the badge says "required", and the download
	// button still shows because it looks at `isOffered`. Without a source and with nothing else
	// to tell, the state is "none", which drops the badge and the whole block of buttons.
	const state = isDevelopment ? "dev" : forceUpdate ? "required" : isOffered ? "update" : quiet;
	// May be empty while no info is there; the download button then tries the version of the
	// manual plan.
	const version = info?.version ?? "";
	const notes = readReleaseNotes(info?.releaseNotes);

	// Speaks up just when nothing was found. An update found now, or one already downloaded, has
	// its own button in the panel, and "no updates" beside that would contradict it.
	const check = async () => {
		const found = await updater.checkForUpdates();
		if (found.updateAvailable || updateDownloaded) return;
		toast({
			title: t(`${text}.dialogs.noUpdates.title`),
			description: t(`${text}.dialogs.noUpdates.description`),
		});
	};
	// True from `openIfNeeded` means that the manual way has taken over, so the updater must not
	// download as well.
	const download = async () => {
		if (!(await manual.openIfNeeded())) await updater.downloadUpdate();
	};
	// Asks first, as the button installs and restarts. Nothing is installed until `onConfirm`
	// runs.
	const install = () =>
		showConfirmDialog({
			title: t(`${text}.dialogs.installUpdate.title`),
			description: t(`${text}.dialogs.installUpdate.description`, { version }),
			confirmText: t(`${text}.dialogs.installUpdate.confirmText`),
			onConfirm: () => inBackground(logger, "Installing the update", updater.installUpdate),
		});
	return (
		<SettingGroup id="settings-updates" title={t(`${text}.title`)}>
			<SettingRow label={t(`${text}.currentVersion`)} description={t(`${text}.${STATES[state].description}`)}>
				<span className="flex items-center gap-2 tabular-nums">
					{state !== "none" && <Badge tone={STATES[state].tone}>{t(`${text}.badges.${state}`)}</Badge>}
					{appVersion || t(`${text}.versionPlaceholder`)}
				</span>
			</SettingRow>
			{state !== "none" && (
				<div className="grid gap-2 border-t border-border px-4 py-3">
					<Button
						icon={RefreshCw}
						isBusy={isChecking}
						disabled={isDevelopment}
						onClick={() => inBackground(logger, "Checking for updates", check)}
					>
						{t(`${text}.${isChecking ? "checking" : "checkForUpdates"}`)}
					</Button>
					{isOffered && !updateDownloaded && (
						<Button
							look="primary"
							icon={Download}
							className={manual.isKnown ? undefined : "invisible"} // what it does isn't known yet
							isBusy={isDownloading}
							onClick={() => inBackground(logger, "Downloading the update", download)}
						>
							{isDownloading
								? t(`${text}.downloading`, { progress: Math.round(downloadProgress) })
								: t(`${text}.${manual.manualInstall ? "updateManually" : "downloadUpdate"}`, {
										version: version || manual.plan?.version || "",
									})}
						</Button>
					)}
					{isDownloading && <Progress label={t(`${text}.title`)} percent={downloadProgress} />}
					{updateDownloaded && (
						<Button look="primary" icon={RotateCw} isBusy={isInstalling} onClick={install}>
							{t(`${text}.${isInstalling ? "restarting" : "installAndRestart"}`)}
						</Button>
					)}
				</div>
			)}
			{notes && (
				<div className="grid gap-2 border-t border-border px-4 py-3">
					<b className="text-sm font-semibold text-muted">{t(`${text}.whatsNew`, { version })}</b>
					<MarkdownRenderer content={notes} />
				</div>
			)}
			<ManualUpdateDialog open={manual.dialogOpen} onOpenChange={manual.setDialogOpen} plan={manual.plan} />
		</SettingGroup>
	);
}
