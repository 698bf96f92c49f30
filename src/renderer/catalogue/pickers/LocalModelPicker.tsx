import type { ModelType } from "#renderer/catalogue/requestModel.ts";
import type { ColorScheme } from "./modelCard.ts";

export interface LocalPickerModel {
	id: string;
	name: string;
	/** "1.5GB" */
	size: string;
	sizeBytes?: number;
	contextLength?: number;
	quantization?: string;
	description?: string;
	descriptionKey?: string;
	recommended?: boolean;
	specUrl?: string;
	/** Known to be on disk. */
	isDownloaded?: boolean;
}
export interface LocalPickerProvider {
	id: string;
	name: string;
	models: readonly LocalPickerModel[];
}
export interface LocalModelPickerProps {
	providers: readonly LocalPickerProvider[];
	/** "" for none. */
	selectedModel: string;
	/** The provider whose models are listed. */
	selectedProvider: string;
	/** Gets "" when the chosen model is no longer on disk. */
	onModelSelect: (modelId: string) => void;
	onProviderSelect: (providerId: string) => void;
	modelType: ModelType;
	colorScheme?: ColorScheme;
	className?: string;
	/** After each download that ended, also by a cancel. */
	onDownloadComplete?: () => void;
}
/** Models that run on this computer, the best fitting ones first. */
export function LocalModelPicker(_props: LocalModelPickerProps) {
	return null;
}
