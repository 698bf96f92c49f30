import type { DownloadProgress } from "#utils/catalogue/downloadProgress.ts";

export interface DownloadProgressBannerProps {
	modelName: string;
	progress: DownloadProgress;
	isInstalling?: boolean;
}
export function DownloadProgressBanner(_props: DownloadProgressBannerProps) {
	return null;
}
