import { TriangleAlert, X, Zap } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { chooseModel } from "#renderer/chat/chooseModel.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Button, LinkButton } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { Popover } from "#renderer/ui/Popover.tsx";
import type { LiveCallSession } from "#types/liveCall.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { decideLiveTranscriptBanner } from "#utils/meetings/liveTranscriptBannerPolicy.ts";
import { getLiveIntervalLabelKey } from "#utils/meetings/liveTranscriptLabels.ts";
import { LIVE_TRANSCRIPT_INTERVAL_OPTIONS } from "#utils/settings/clampLiveTranscriptInterval.ts";
import { useStoredValue } from "./useStoredValue.ts";

interface LiveTranscriptBannerProps {
	meta: LiveCallSession;
	now: number;
	/** Suggestions stand in the status line, a problem in a block of its own. */
	placement: "status" | "block";
}
/** What can be done about a slow transcript. */
export function LiveTranscriptBanner({ meta, now, placement }: LiveTranscriptBannerProps) {
	const { t } = useTranslation();
	const [notNowSessionId, storeNotNow] = useStoredValue("liveCall.bannerNotNow");
	const [never, storeNever] = useStoredValue("liveCall.bannerNeverSuggest");
	const interval = useSettingsStore((state) => state.liveTranscriptIntervalSeconds);
	const setInterval = useSettingsStore((state) => state.setLiveTranscriptIntervalSeconds);
	const neverSuggest = never === "true";
	const variant = decideLiveTranscriptBanner({ meta, notNowSessionId, neverSuggest, now });
	if (!variant || (variant === "behind") !== (placement === "block")) return null;

	const notNow = (
		<IconButton icon={X} label={t("chat.live.banner.notNow")} onClick={() => storeNotNow(meta.sessionId)} />
	);
	const switchToCloud = (look?: "primary") => (
		<Button size="sm" look={look} onClick={() => chooseModel("stt")}>
			{t("chat.live.banner.switchToCloud")}
		</Button>
	);
	if (variant === "behind") {
		const longer = LIVE_TRANSCRIPT_INTERVAL_OPTIONS.find((option) => option > interval);
		return (
			<Banner icon={TriangleAlert} tone="warning" className="advice" actions={notNow}>
				<b>{t("chat.live.banner.behindTitle", { time: formatClock(meta.lagSeconds) })}</b>
				<p>{t("chat.live.banner.behindBody")}</p>
				<div className="cluster flex-wrap">
					{switchToCloud()}
					{longer && (
						<Button size="sm" onClick={() => setInterval(longer)}>
							{t("chat.live.banner.useLonger", { interval: t(getLiveIntervalLabelKey(longer)) })}
						</Button>
					)}
				</div>
			</Banner>
		);
	}

	const isStreaming = meta.engine.route === "local-streaming";
	const title = () => {
		if (variant === "realtime") return t("chat.live.banner.realtimeTitle");
		if (isStreaming) return t("chat.live.banner.cloudTitleStreaming");
		return t("chat.live.banner.cloudTitle", { interval: t(getLiveIntervalLabelKey(interval)) });
	};
	return (
		<>
			{"\u2002" /* a blank that no line begins with */}
			<Popover
				label={t("chat.live.banner.suggestLink")}
				className="suggest"
				trigger={
					<LinkButton className="whitespace-nowrap">
						<Icon of={Zap} size="sm" className="me-1 inline align-[-0.125rem]" />
						{t("chat.live.banner.suggestLink")}
					</LinkButton>
				}
			>
				<div className="cluster items-start!">
					<b className="grow">{title()}</b>
					{notNow}
				</div>
				<p>{t(variant === "realtime" ? "chat.live.banner.realtimeBody" : "chat.live.banner.cloudBody")}</p>
				<div className="cluster flex-wrap">
					{variant === "realtime" ? (
						<Button size="sm" look="primary" onClick={openTranscriptionSettings}>
							{t("chat.live.banner.openSettings")}
						</Button>
					) : (
						switchToCloud("primary")
					)}
					<Button size="sm" look="quiet" onClick={() => storeNever("true")}>
						{t("chat.live.banner.never")}
					</Button>
				</div>
			</Popover>
		</>
	);
}

export const openTranscriptionSettings = (): void =>
	inBackground(logger, "Opening the transcription settings", bridge.liveCallOpenTranscriptionSettings());
