/*
 * Offers a new version in the rail: the first press downloads it, and once it is there a press
 * asks for confirmation and installs it. Status and progress come from useUpdater; the dialog and
 * the guide for manual updates belong to the window and come in as props. Failures of either step
 * end in a toast.
 */
import { CircleArrowDown, CircleCheck } from "lucide-react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { useManualUpdate } from "#renderer/updates/useManualUpdate.ts";
import { useUpdater } from "#renderer/updates/useUpdater.ts";

interface UpdateButtonProps {
	ask: ReturnType<typeof useDialogs>["showConfirmDialog"];
	/** For builds that are updated by hand. */
	openGuideIfNeeded: ReturnType<typeof useManualUpdate>["openIfNeeded"];
}
/** Stands in the rail while there is a new version. */
export function UpdateButton({ ask, openGuideIfNeeded }: UpdateButtonProps) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const { status, isDownloading, isInstalling, downloadProgress, downloadUpdate, installUpdate } =
		useUpdater();
	const { updateAvailable, updateDownloaded, isDevelopment } = status;
	const isBusy = isDownloading || isInstalling;
	// isBusy counts too, so the button doesn't vanish in the middle of a download or an
	// installation when neither flag is set.
	if (isDevelopment || !(updateAvailable || updateDownloaded || isBusy)) return null;

	// The argument becomes part of the translation keys, hence the capital letter: "Install" reads
	// couldNotInstallTitle.
	const tell = (failed: "Install" | "Download") =>
		toast({
			title: t(`controlPanel.update.couldNot${failed}Title`),
			description: t(`controlPanel.update.couldNot${failed}Description`),
			variant: "destructive",
		});
	// True from the guide means that it has taken over, so nothing is downloaded here.
	const download = async () => {
		if (!(await openGuideIfNeeded())) await downloadUpdate();
	};
	const press = () => {
		// Catches errors of the guide's check as well as those of the download.
		if (!updateDownloaded) return void download().catch(() => tell("Download"));
		ask({
			title: t("controlPanel.update.installTitle"),
			description: t("controlPanel.update.installDescription"),
			confirmText: t("controlPanel.update.installButton"),
			// Runs after the confirmation, so its failure needs a catch of its own; press has long
			// returned by then.
			onConfirm: () => void installUpdate().catch(() => tell("Install")),
		});
	};
	const working = t("controlPanel.update.installing");
	const idle = updateDownloaded ? "controlPanel.update.installButton" : "controlPanel.update.availableButton";
	const downloading = `${working} ${Math.round(downloadProgress)}%`;
	// Installing wins over downloading, and both win over the idle texts. A progress of 41.6 shows
	// as 42%.
	const label = isInstalling ? working : isDownloading ? downloading : t(idle);
	return (
		<Tooltip content={label} side="right">
			<button
				type="button"
				aria-label={label}
				disabled={isBusy}
				className={classes(
					"text-primary!",
					updateDownloaded && !isBusy && "bg-primary! text-primary-foreground!",
				)}
				onClick={press}
			>
				{isBusy ? <Spinner /> : <Icon of={updateDownloaded ? CircleCheck : CircleArrowDown} size="lg" />}
			</button>
		</Tooltip>
	);
}
