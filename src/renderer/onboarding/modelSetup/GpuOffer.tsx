/*
 * Offers to download the CUDA build of the speech engine. The status is asked for once, on
 * mounting; until it answers, and whenever there is nothing to offer, nothing is drawn. A
 * successful download takes the banner away.
 */
import { Zap } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { settle } from "#utils/lib/settle.ts";

/**
 * "none" stands both for "not known yet" and for "nothing to offer".
 */
type Offer = "none" | "open" | "busy";

/** The speech engine's build for NVIDIA cards, where there is one that it isn't used on yet. */
export function GpuOffer() {
	const { t } = useTranslation();
	const [offer, setOffer] = useState<Offer>("none");
	useEffect(() => {
		void settle(bridge.getCudaWhisperStatus()).then((status) => {
			// An answer without `gpuInfo` is one that failed, and then no offer is made.
			if (!("gpuInfo" in status) || status.downloaded || !status.gpuInfo.hasNvidiaGpu) return;
			// A download that is already running shows as busy, so it isn't started twice.
			setOffer(status.downloading ? "busy" : "open");
		});
	}, []);
	if (offer === "none") return null;

	const enable = async () => {
		setOffer("busy");
		const { success } = await settle(bridge.downloadCudaWhisperBinary());
		// After a failure the button comes back and can be pressed again.
		setOffer(success ? "none" : "open");
	};
	return (
		<Banner
			icon={Zap}
			actions={
				<Button size="sm" isBusy={offer === "busy"} onClick={() => void enable()}>
					{t("controlPanel.gpu.enableButton")}
				</Button>
			}
		>
			<b className="font-semibold">{t("controlPanel.gpu.bannerTitle")}</b>
			<p>{t("controlPanel.gpu.bannerDescription")}</p>
		</Banner>
	);
}
