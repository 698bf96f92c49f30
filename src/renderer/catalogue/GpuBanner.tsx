/*
 * Shows a banner when three things hold: the platform's capabilities allow it, nobody has
 * dismissed it, and `findGpuOffer` has found something to offer. That search runs in an effect
 * only while the first two hold, and runs again when speech recognition moves to or from the
 * whisper route. Dismissing is kept in `localStorage`; the other button opens the settings and
 * leaves the banner in place.
 */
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
import { findGpuOffer } from "./gpuOffer.ts";

const DISMISSED = "gpuBannerDismissedUnified";

/** Offers a faster engine once; "Not now" holds for good. */
export function GpuBanner() {
	const { t } = useTranslation();
	const { showGpuVulkanBanner } = usePlatformCapabilities().capabilities.ui;
	const [isDismissed, setIsDismissed] = useState(() => localStorage.getItem(DISMISSED) === "true");
	const [isOffered, setIsOffered] = useState(false);
	const isWhisper = useSettingsStore((settings) => whoHears(settings).route === "whisper");
	const isAsked = showGpuVulkanBanner && !isDismissed;
	useEffect(() => {
		if (!isAsked) return;
		// An answer that comes after the route has changed or the banner has gone is dropped, so a
		// slow older search can't overwrite a newer one.
		let isGone = false;
		void findGpuOffer(bridge, isWhisper).then((found) => {
			if (!isGone) setIsOffered(found);
		});
		return () => {
			isGone = true;
		};
	}, [isAsked, isWhisper]);

	if (!isAsked || !isOffered) return null;
	const dismiss = () => {
		// Storage serves later mounts, which read it once as they begin; the state hides this one
		// at once.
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
					<Button size="sm" onClick={() => panel.openSettings("modelSelection:stt")}>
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
