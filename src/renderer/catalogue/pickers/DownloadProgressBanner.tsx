/*
 * Draws one download as a banner with a title, a line of facts, a badge and a bar. Everything is
 * computed from the props on each render, so it moves when the caller passes new progress. While
 * installing, the numbers give way to a spinner and a bar without a percentage.
 */
import "#renderer/ui/places.css";
import { useTranslation } from "react-i18next";
import { Badge, Progress, Spinner } from "#renderer/ui/Marks.tsx";
import { type DownloadProgress, formatDownloadSize } from "#utils/catalogue/downloadProgress.ts";
import { formatETA } from "#utils/catalogue/modelFacts.ts";

export interface DownloadProgressBannerProps {
	modelName: string;
	progress: DownloadProgress;
	/** It has arrived and is being unpacked. */
	isInstalling?: boolean;
}
export function DownloadProgressBanner({ modelName, progress, isInstalling }: DownloadProgressBannerProps) {
	const { t, i18n } = useTranslation();
	const { percentage, downloadedBytes, totalBytes, speed, eta } = progress;
	// Bytes have come in but no total is known, so a percentage would mean nothing: the amount
	// received is written out, the badge shows dots and the bar gets null.
	const isSizeUnknown = !isInstalling && totalBytes === 0 && downloadedBytes > 0;
	// Entries that are false, 0 or undefined are filtered out before joining, so no stray
	// separator is left.
	const details = [
		isSizeUnknown && formatDownloadSize(downloadedBytes, i18n.language),
		speed && `${formatDownloadSize(speed * 1e6, i18n.language, 1)}/s`,
		eta && formatETA(eta),
	];
	const title = t(isInstalling ? "models.installing" : "models.downloading", { name: modelName });
	return (
		<div className="banner grid! gap-1.5">
			<div className="flex flex-wrap items-center gap-x-2">
				<b className="min-w-0 font-semibold break-words">{title}</b>
				{!isInstalling && (
					<span className="num text-sm text-muted">{details.filter(Boolean).join(" · ")}</span>
				)}
				<span className="num ms-auto flex">
					{isInstalling ? (
						<Spinner />
					) : (
						<Badge tone="primary">{isSizeUnknown ? "···" : `${Math.round(percentage)}%`}</Badge>
					)}
				</span>
			</div>
			<Progress label={title} percent={isInstalling || isSizeUnknown ? null : percentage} />
		</div>
	);
}
