import type { ModelRole } from "#utils/catalogue/grading/qualityTier.ts";
import type { ColorScheme, ModelCardOption } from "./modelCard.ts";

export interface ModelCardListProps {
	models: readonly ModelCardOption[];
	selectedModel: string;
	onModelSelect: (modelId: string) => void;
	colorScheme?: ColorScheme;
	className?: string;
	/** Which models they are compared with. */
	role?: ModelRole;
	/** Given, these are models of this computer, and only those that are on disk can be chosen. */
	onDownload?: (modelId: string) => void;
	/** Called when the user has confirmed it. */
	onDelete?: (modelId: string) => void;
	onCancelDownload?: (modelId: string) => void;
	isCancelling?: boolean;
	searchable?: boolean;
	/** More models than this get a search field. */
	searchThreshold?: number;
}
export function ModelCardList(_props: ModelCardListProps) {
	return null;
}
