import type { ReactNode } from "react";
import type { ColorScheme } from "./modelCard.ts";

export interface ProviderTab {
	id: string;
	name: string;
	recommended?: boolean;
	disabled?: boolean;
	disabledLabel?: string;
}
export interface ProviderTabsProps {
	providers: readonly ProviderTab[];
	selectedId: string;
	onSelect: (providerId: string) => void;
	/** In place of the provider's logo. */
	renderIcon?: (providerId: string) => ReactNode;
	colorScheme?: ColorScheme;
	/** Scrolls sideways instead of wrapping names. */
	scrollable?: boolean;
}
export function ProviderTabs(_props: ProviderTabsProps) {
	return null;
}
