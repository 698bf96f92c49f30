import { useTranslation } from "react-i18next";
import type { ModelSubTab } from "#config/settingsSections.ts";
import { EmptyState } from "#renderer/ui/Places.tsx";

interface ModelSelectionSectionProps {
	/** The tab to begin with; each new one is followed. */
	initialTab: ModelSubTab | undefined;
}
export default function ModelSelectionSection(_props: ModelSelectionSectionProps) {
	const { t } = useTranslation();
	return <EmptyState className="h-full" title={t("common.nextVersion")} />;
}
