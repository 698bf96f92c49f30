import type { LocalTranscriptionProvider } from "#types/inference.ts";

export interface TranscriptionModelPickerProps {
	selectedCloudProvider: string;
	onCloudProviderSelect: (providerId: string) => void;
	selectedCloudModel: string;
	onCloudModelSelect: (modelId: string) => void;
	selectedLocalModel: string;
	/** "" clears the choice. */
	onLocalModelSelect: (modelId: string) => void;
	selectedLocalProvider?: LocalTranscriptionProvider;
	onLocalProviderSelect?: (provider: LocalTranscriptionProvider) => void;
	/** Counts where `mode` is absent. */
	useLocalWhisper: boolean;
	onModeChange?: (isLocal: boolean) => void;
	cloudTranscriptionBaseUrl?: string;
	setCloudTranscriptionBaseUrl?: (url: string) => void;
	className?: string;
	/** "settings", or any other place. */
	variant?: string;
	/** Given, there is no switch between cloud and this computer. */
	mode?: string;
	streamingOnly?: boolean;
	allowedProviders?: readonly string[];
	/** Only the lists of models. */
	modelsOnly?: boolean;
}
/** How speech becomes text: at a provider, or on this computer. The default export, for places that load it late. */
export default function TranscriptionModelPicker(_props: TranscriptionModelPickerProps) {
	return null;
}
