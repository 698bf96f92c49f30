/*
 * Draws the lock of a required update from its props alone and keeps no state. Its one footer
 * button follows the progress: it calls `onDownload` until `updateDownloaded` is true, and
 * `onInstall` from then on. An error is shown above the button, which stays there for another try.
 */
import { useTranslation } from "react-i18next";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { Progress } from "#renderer/ui/Marks.tsx";
import { WindowControls } from "#renderer/windows/WindowControls.tsx";
import { ReleaseNotes } from "./ReleaseNotes.tsx";

interface ForcedUpdateDialogProps {
	open: boolean;
	version: string | undefined;
	/**
	 * Null or nothing but blanks draws no notes, as the text is trimmed before it is tested.
	 */
	releaseNotes: string | null;
	/**
	 * Changes the words of the download button and nothing else; what a press then does is up to
	 * `onDownload`.
	 */
	manualInstall?: boolean;
	isDownloading: boolean;
	isInstalling: boolean;
	updateDownloaded: boolean;
	downloadProgress: number;
	error: Error | null;
	onDownload: () => void;
	onInstall: () => void;
}
/**
 * Given to the dialog as `onClose`, so Escape changes nothing: it stays until `open` is false.
 */
const stay = () => {};

/** Only the update leads out of it. */
export function ForcedUpdateDialog(props: ForcedUpdateDialogProps) {
	const { t } = useTranslation();
	const { open, version = "", releaseNotes, manualInstall, error, downloadProgress } = props;
	const { isDownloading, isInstalling, updateDownloaded, onDownload, onInstall } = props;
	// Whole percents for the words, so 41.6 reads as 42, while the bar gets the number unrounded.
	// The button and the bar share this text.
	const downloading = t("updates.policy.downloading", { percent: Math.round(downloadProgress) });
	return (
		<Dialog
			isOpen={open}
			onClose={stay}
			title={t("updates.policy.forceTitle")}
			description={t("updates.policy.forceDescription", { version })}
			footer={
				updateDownloaded ? (
					<Button data-first-focus look="primary" isBusy={isInstalling} onClick={onInstall}>
						{t(isInstalling ? "updates.policy.installing" : "updates.policy.installAndRestart")}
					</Button>
				) : (
					<Button data-first-focus look="primary" isBusy={isDownloading} onClick={onDownload}>
						{isDownloading
							? downloading
							: t(manualInstall ? "updates.policy.showInstructions" : "updates.policy.downloadUpdate")}
					</Button>
				)
			}
		>
			{/* The window stays the user's: its own buttons lie under this dialog. */}
			{getCachedPlatform() !== "darwin" && (
				<div className="fixed end-0 top-0 h-(--size-titlebar)">
					<WindowControls />
				</div>
			)}
			{releaseNotes?.trim() && <ReleaseNotes text={releaseNotes.trim()} />}
			{error && (
				<p role="alert" className="text-sm text-destructive">
					{error.message}
				</p>
			)}
			{isDownloading && <Progress label={downloading} percent={downloadProgress} />}
		</Dialog>
	);
}
