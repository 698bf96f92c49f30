import { useTranslation } from "react-i18next";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { Outcome } from "#types/result.ts";
import { settle } from "#utils/lib/settle.ts";

/** For what another program opens: a refusal is told, in its own words or in the given ones. */
export function useOpener() {
	const { t } = useTranslation();
	const { toast } = useToast();
	return async (request: Promise<Outcome>, failure?: { title: string; description: string }) => {
		const { success, error } = await settle(request);
		if (success) return;
		toast({ title: t("common.error"), description: error, ...failure, variant: "destructive" });
	};
}
