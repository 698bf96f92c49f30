import type { ReactNode } from "react";
import type { DownloadProgress } from "#utils/catalogue/downloadProgress.ts";
import type { ModelRole } from "#utils/catalogue/grading/qualityTier.ts";

export interface ModelProviderOption {
	id: string;
	name: string;
	requiresKey: boolean;
	/** An endpoint that the user names. */
	isCustom: boolean;
}
export interface PanelModelOption {
	id: string;
	name: string;
	description: string;
	size?: string;
	isDownloaded?: boolean;
	isDownloading?: boolean;
	recommended?: boolean;
	/** Why its download failed. */
	error?: string;
}
export interface ModelProviderPanelProps {
	role?: ModelRole;
	/** False hides all but the switch. */
	enabled?: boolean;
	onEnabledChange?: (isEnabled: boolean) => void;
	enableLabel?: string;
	enableDescription?: string;
	providerOptions: readonly ModelProviderOption[];
	providerId: string;
	onProviderChange: (providerId: string) => void;
	showApiKey: boolean;
	apiKey: string;
	apiKeyLabel: string;
	onApiKeyChange: (key: string) => unknown;
	customEndpointUrl: string;
	onCustomEndpointUrlChange: (url: string) => void;
	onFetchCustomModels?: () => void;
	isFetchingCustomModels?: boolean;
	modelId: string;
	modelOptions: readonly PanelModelOption[];
	onModelSelect: (modelId: string) => void;
	showCustomModelAlias: boolean;
	customModelAlias: string;
	onCustomModelAliasChange: (alias: string) => void;
	isLocalMode?: boolean;
	downloadingModel?: string | null;
	downloadProgress?: DownloadProgress;
	isCancelling?: boolean;
	onDownload?: (modelId: string) => void;
	onDelete?: (modelId: string) => void;
	onCancelDownload?: (modelId: string) => void;
	/** What the "Advanced" drawer holds. */
	advancedContent?: ReactNode;
}
/** The choice of a provider with what it needs, and of one of its models. */
export function ModelProviderPanel(_props: ModelProviderPanelProps) {
	return null;
}
