import { useTranslation } from "react-i18next";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { useTakesLong } from "#renderer/ui/useTakesLong.ts";

export function LoadingScreen({ message }: { message?: string }) {
	const { t } = useTranslation();
	if (!useTakesLong()) return null;
	return (
		<div className="grid h-screen content-center justify-items-center gap-4 text-muted" role="status">
			<Spinner size="lg" className="text-primary" />
			{message ?? t("common.loading")}
		</div>
	);
}
