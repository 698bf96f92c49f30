/*
 * Switches between the history and the live stream under one title bar. The chosen tab is local
 * state and starts with the history. Only the chosen tab is mounted, so a visit to the live stream
 * empties the selection made in the history.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useUpcomingEvents } from "#renderer/integrations/useUpcomingEvents.ts";
import { Segmented } from "#renderer/ui/Segmented.tsx";
import { View } from "#renderer/ui/View.tsx";
import { LiveStreamTab } from "./LiveStreamTab.tsx";
import { TranscriptionHistoryTab, type TranscriptionHistoryTabProps } from "./TranscriptionHistoryTab.tsx";

/**
 * The view supplies the upcoming events itself, so its callers don't pass them.
 */
export type TranscriptionsViewProps = Omit<TranscriptionHistoryTabProps, "upcoming">;

/** Dictations: those of the past, and the words of the current one. */
export function TranscriptionsView(props: TranscriptionsViewProps) {
	const { t } = useTranslation();
	const [tab, setTab] = useState<"history" | "liveStream">("history");
	// Read here and not in the tab: the view widens to make room for the meetings, and the hook
	// stays mounted while the tabs change.
	const upcoming = useUpcomingEvents();
	const isLive = tab === "liveStream";
	return (
		<View
			title={t(isLive ? "controlPanel.liveStream.title" : "sidebar.activity")}
			className={upcoming.isConnected ? "max-w-5xl!" : undefined}
			end={
				<Segmented
					kind="tabs"
					label={t("sidebar.activity")}
					value={tab}
					onChange={setTab}
					segments={[
						{ value: "history", label: t("transcriptions.tabs.history") },
						{ value: "liveStream", label: t("transcriptions.tabs.liveStream") },
					]}
				/>
			}
		>
			{isLive ? <LiveStreamTab /> : <TranscriptionHistoryTab {...props} upcoming={upcoming} />}
		</View>
	);
}
