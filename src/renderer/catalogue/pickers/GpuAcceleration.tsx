/*
 * Shows one of three things: a running download with a cancel button, the box that offers or
 * removes the accelerated build, or nothing. The shared list of download jobs decides first, then
 * whether the build is offered here, then the status that the bridge reports. Starting and
 * cancelling only send a request; the view follows when the job appears in the list or leaves it.
 * GpuBox keeps no state of its own and reports each press to its parent.
 */
import { Check, Zap } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { useDownloadJobs } from "#renderer/catalogue/useDownloadJobs.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import type { CudaWhisperStatus } from "#types/engines.ts";
import { downloadFraction } from "#utils/catalogue/downloadProgress.ts";
import { settle } from "#utils/lib/settle.ts";
import { DownloadProgressBanner } from "./DownloadProgressBanner.tsx";

/** Offers the build of the speech engine for NVIDIA cards. Nothing where there is no card, or nobody publishes it. */
export function GpuAcceleration() {
	const { t } = useTranslation();
	const [status, setStatus] = useState<CudaWhisperStatus | null>(null);
	// Kept in this component alone, so the box is back after a remount.
	const [isDismissed, setIsDismissed] = useState(false);
	const job = useDownloadJobs().find(({ id }) => id === "cuda");
	const isRunning = job !== undefined;
	const isOffered = CUDA_WHISPER_RELEASE !== "" && getCachedCapabilities().ui.showGpuVulkanBanner;
	useEffect(() => {
		if (!isOffered || isRunning) return; // it is asked again when the download has ended
		// An answer that arrives after the cleanup is dropped, so a status asked for before a
		// download began can't overwrite a later one.
		let isGone = false;
		void settle(bridge.getCudaWhisperStatus()).then((answer) => {
			// An answer without gpuInfo is ignored and the status before it stays.
			if (!isGone && "gpuInfo" in answer) setStatus(answer);
		});
		return () => {
			isGone = true;
		};
	}, [isOffered, isRunning]);

	// Checked before the offer and the dismissal, so a running download can be seen and cancelled
	// in either case.
	if (job) {
		const { receivedBytes, totalBytes } = job;
		// A fraction of 0.42 becomes 42, and an unknown one 0. An unknown total is passed on as 0,
		// which makes the banner show the received size instead of a percentage.
		const percentage = (downloadFraction(job) ?? 0) * 100;
		return (
			<div className="grid gap-1">
				<DownloadProgressBanner
					modelName={t("statusBar.download.kind.accelerator")}
					progress={{ percentage, downloadedBytes: receivedBytes, totalBytes: totalBytes ?? 0 }}
				/>
				<Button
					size="sm"
					look="quiet"
					className="justify-self-end"
					onClick={() => void settle(bridge.cancelDownloadJob(job.id))}
				>
					{t("common.cancel")}
				</Button>
			</div>
		);
	}
	// Before the first answer the status is null, which hides the box as well.
	if (!isOffered || isDismissed || !status?.gpuInfo.hasNvidiaGpu) return null;
	const remove = async () => {
		// The status is asked for only after the deletion has settled. The effect wouldn't do it,
		// since neither of its dependencies changes here. Without a usable answer the status
		// becomes null and the box disappears.
		await settle(bridge.deleteCudaWhisperBinary());
		const answer = await settle(bridge.getCudaWhisperStatus());
		setStatus("gpuInfo" in answer ? answer : null);
	};
	return (
		<GpuBox
			isActive={status.downloaded}
			onEnable={() => void settle(bridge.downloadCudaWhisperBinary())}
			onRemove={() => void remove()}
			onDismiss={() => setIsDismissed(true)}
		/>
	);
}

interface GpuBoxProps {
	isActive: boolean;
	onEnable: () => void;
	onRemove: () => void;
	onDismiss: () => void;
}
export function GpuBox({ isActive, onEnable, onRemove, onDismiss }: GpuBoxProps) {
	const { t } = useTranslation();
	return isActive ? (
		<Banner
			icon={Check}
			actions={
				<Button size="sm" look="quiet" onClick={onRemove}>
					{t("gpu.remove")}
				</Button>
			}
		>
			{t("gpu.active")}
		</Banner>
	) : (
		<Banner
			icon={Zap}
			actions={
				<>
					<Button size="sm" look="quiet" onClick={onDismiss}>
						{t("gpu.dismiss")}
					</Button>
					<Button size="sm" onClick={onEnable}>
						{t("gpu.enableButton")}
					</Button>
				</>
			}
		>
			{t("gpu.transcriptionBanner")}
		</Banner>
	);
}
