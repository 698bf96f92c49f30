import type { TFunction } from "i18next";
import { useTranslation } from "react-i18next";
import { useRecordingTime } from "#renderer/ui/useRecordingTime.ts";
import type { TranscriptionItem } from "#types/store.ts";
import { beginningOf } from "#utils/transcript/elapsed.ts";

/** Empty for what has no length; minutes go on beyond the hour. */
export function formatRecordingDuration(ms: number | null): string {
	if (!ms || ms <= 0) return "";
	const seconds = Math.round(ms / 1000);
	return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/**
 * Rows of dictations say "openai" of every service and server that was asked with the user's own key, and "local" where
 * those of conversations name the engine.
 */
export const serviceOf = ({ provider }: Pick<TranscriptionItem, "provider">, t: TFunction): string =>
	provider
		?.replace(/-reasoned$/, "")
		.replace(/^openai$/, "")
		.replace(/^(whisper|nvidia|local)$/, t("common.local")) ?? "";

/** When it was made, how long it is and what has transcribed it, as far as that is known. */
export function useRecordingFacts() {
	const { t } = useTranslation();
	const timeOf = useRecordingTime();
	return (recording: TranscriptionItem) => ({
		time: timeOf(beginningOf(recording)),
		length: formatRecordingDuration(recording.audio_duration_ms),
		engine: [serviceOf(recording, t), recording.model].filter(Boolean).join(" · "),
	});
}
