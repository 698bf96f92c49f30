import { useEffect, useEffectEvent } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";

/** What is chosen without room on the disk is forgotten at the next start, and the browser doesn't say so. */
export function useFullDiskNotice(): void {
	const { t } = useTranslation();
	const { toast } = useToast();
	const look = useEffectEvent(async () => {
		const disk = await bridge.getFullDisk().catch(() => null);
		if (disk) toast({ title: t("notes.capture.noRoom", { disk }), variant: "destructive" });
	});
	useEffect(() => useSettingsStore.subscribe(() => void look()), []);
}
