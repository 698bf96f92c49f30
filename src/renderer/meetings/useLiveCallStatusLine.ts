/*
 * Puts a live call's state into one translated line. An ended, streamed or finishing call gets a
 * fixed sentence and returns early; otherwise up to three parts are gathered and joined. The
 * caller passes the present time, so the countdown moves only when it renders again.
 */
import { useTranslation } from "react-i18next";
import type { LiveCallMeta } from "#types/liveCall.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { getProviderDisplayName } from "#utils/meetings/liveTranscriptLabels.ts";

/** Where the live transcript stands: "Transcribed to 1:30 · next in 0:42". Empty when there is nothing to say. */
export function useLiveCallStatusLine(meta: LiveCallMeta | undefined, now: number): string {
	const { t } = useTranslation();
	if (!meta?.sessionId) return "";
	if (!meta.active) return t("chat.live.status.ended");
	if (meta.mode === "stream") {
		return t("chat.live.status.realtime", { provider: getProviderDisplayName(meta.engine.provider) });
	}
	const { status, lastPassAt, nextPassAt, startedAt, transcribedThroughSeconds, backfillSeconds } = meta;
	if (status === "finishing") return t("chat.live.status.finishing");
	const parts: string[] = [];
	if (status === "transcribing") parts.push(t("chat.live.status.updating"));
	else if (lastPassAt) {
		parts.push(t("chat.live.status.transcribedTo", { time: formatClock(transcribedThroughSeconds) }));
		if (nextPassAt)
			parts.push(t("chat.live.status.nextIn", { time: formatClock((nextPassAt - now) / 1000) }));
	} else if (nextPassAt) {
		// Counted from the start of the recording, not from now, so this time stands still while
		// the countdown above runs down.
		const time = formatClock((nextPassAt - startedAt) / 1000);
		parts.push(t("chat.live.status.firstTranscriptAt", { time }));
	}
	// Less than a second left isn't worth a part: 0.5 adds nothing, 30 adds 0:30.
	if (backfillSeconds >= 1)
		parts.push(t("chat.live.status.backfill", { time: formatClock(backfillSeconds) }));
	return parts.join(" · ");
}
