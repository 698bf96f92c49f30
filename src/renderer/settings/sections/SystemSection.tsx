import { useTranslation } from "react-i18next";
import { EmptyState } from "#renderer/ui/Places.tsx";

export function SystemSection() {
	const { t } = useTranslation();
	return <EmptyState className="h-full" title={t("common.nextVersion")} />;
}
