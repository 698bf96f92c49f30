/*
 * Joins the updater's state and the manual guide's in two dialogs that stand side by side, so the
 * guide can open over the lock or without it. The bridge's event and the download button both go
 * through `openIfNeeded`.
 */
import { useEffect } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { ForcedUpdateDialog } from "./ForcedUpdateDialog.tsx";
import { ManualUpdateDialog } from "./ManualUpdateDialog.tsx";
import { useManualUpdate } from "./useManualUpdate.ts";
import { useIsUpdateRequired, useUpdater } from "./useUpdater.ts";

/** Whatever the window shows: locks it while this version may no longer be used, and opens the guide that a notice offers. */
export function ForcedUpdateGate() {
	const isRequired = useIsUpdateRequired();
	const { status, info, downloadUpdate, installUpdate, ...progress } = useUpdater();
	const { plan, manualInstall, dialogOpen, setDialogOpen, openIfNeeded } = useManualUpdate();
	// What the bridge gives back serves as the effect's cleanup, to end the listening before a
	// changed `openIfNeeded` is registered.
	useEffect(() => bridge.onOpenManualUpdate(() => void openIfNeeded()), [openIfNeeded]);

	const run = (work: () => Promise<unknown>) => () =>
		void work().catch(() => {
			// the dialog shows the error
		});
	// Once `openIfNeeded` answers with something truthy, `downloadUpdate` isn't called: the guide
	// takes its place.
	const download = async () => (await openIfNeeded()) || (await downloadUpdate());
	return (
		<>
			<ForcedUpdateDialog
				open={isRequired}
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
