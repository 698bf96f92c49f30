import type { DownloadProgress } from "#renderer/catalogue/modelDownload.ts";

export interface DownloadProgressBannerProps {
	modelName: string;
	progress: DownloadProgress;
	isInstalling?: boolean;
}
export function DownloadProgressBanner(_props: DownloadProgressBannerProps) {
	return null;
}
