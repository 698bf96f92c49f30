import { ForcedUpdateDialog } from "./ForcedUpdateDialog.tsx";
import { ManualUpdateDialog } from "./ManualUpdateDialog.tsx";
import { useManualUpdate } from "./useManualUpdate.ts";
import { useIsUpdateRequired, useUpdater } from "./useUpdater.ts";

/** Locks the control panel while this version may no longer be used. */
export function ForcedUpdateGate() {
	const isRequired = useIsUpdateRequired();
	const { status, info, downloadUpdate, installUpdate, ...progress } = useUpdater();
	const { plan, manualInstall, dialogOpen, setDialogOpen, openIfNeeded } = useManualUpdate();
	if (!isRequired) return null;

	const run = (work: () => Promise<unknown>) => () =>
		void work().catch(() => {
			// the dialog shows the error
		});
	const download = async () => (await openIfNeeded()) || (await downloadUpdate());
	return (
		<>
			<ForcedUpdateDialog
				open
				version={info?.version}
				releaseNotes={typeof info?.releaseNotes === "string" ? info.releaseNotes : null}
				manualInstall={manualInstall}
				isDownloading={progress.isDownloading}
				isInstalling={progress.isInstalling}
				updateDownloaded={status.updateDownloaded}
				downloadProgress={progress.downloadProgress}
				error={progress.error}
				onDownload={run(download)}
				onInstall={run(installUpdate)}
			/>
			<ManualUpdateDialog open={dialogOpen} onOpenChange={setDialogOpen} plan={plan} />
		</>
	);
}
