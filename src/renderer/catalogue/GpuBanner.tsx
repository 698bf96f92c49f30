import { Zap } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { panel } from "#renderer/windows/panelStore.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { findGpuOffer, type GpuOffer } from "./gpuOffer.ts";

const DISMISSED = "gpuBannerDismissedUnified";

/** Offers the faster engines once; "Not now" holds for good. */
export function GpuBanner() {
	const { t } = useTranslation();
	const { showGpuVulkanBanner } = usePlatformCapabilities().capabilities.ui;
	const [isDismissed, setIsDismissed] = useState(() => localStorage.getItem(DISMISSED) === "true");
	const [offer, setOffer] = useState<GpuOffer | null>(null);
	const isWhisper = useSettingsStore((settings) => whoHears(settings).route === "whisper");
	const useCleanupModel = useSettingsStore((settings) => settings.useCleanupModel);
	const isAsked = showGpuVulkanBanner && !isDismissed;
	useEffect(() => {
		if (!isAsked) return;
		let isGone = false;
		void findGpuOffer(bridge, { isWhisper, useCleanupModel }).then((found) => {
			if (!isGone) setOffer(found);
		});
		return () => {
			isGone = true;
		};
	}, [isAsked, isWhisper, useCleanupModel]);

	if (!isAsked || !(offer?.speech || offer?.text)) return null;
	const dismiss = () => {
		localStorage.setItem(DISMISSED, "true");
		setIsDismissed(true);
	};
	return (
		<Banner
			icon={Zap}
			className="m-3 mb-0"
			actions={
				<>
					<Button size="sm" look="quiet" onClick={dismiss}>
						{t("controlPanel.gpu.dismissButton")}
					</Button>
					<Button
						size="sm"
						onClick={() => panel.openSettings(`modelSelection:${offer.speech ? "stt" : "llm"}`)}
					>
						{t("controlPanel.gpu.enableButton")}
					</Button>
				</>
			}
		>
			<b>{t("controlPanel.gpu.bannerTitle")}</b>
			<div>{t("controlPanel.gpu.bannerDescription")}</div>
		</Banner>
	);
}
