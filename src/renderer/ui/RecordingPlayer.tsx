/*
 * Shows a player for a stored recording, or a short text when it has no audio or its audio could
 * not be played. A failure reported by the player leads back here and swaps it for that text.
 */
import { type Ref, useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { Player, type PlayerHandle } from "#renderer/ui/Player.tsx";
import type { TranscriptionItem } from "#types/store.ts";

interface RecordingPlayerProps {
	recording: Pick<TranscriptionItem, "id" | "has_audio" | "audio_duration_ms">;
	ref?: Ref<PlayerHandle>;
	className?: string;
}
/** Fetches no more than what is heard. Says so when there is nothing to hear. */
export function RecordingPlayer({ recording, ref, className }: RecordingPlayerProps) {
	const { t } = useTranslation();
	const { id, has_audio, audio_duration_ms } = recording;
	// Holds the id instead of a flag, so that a failure doesn't stick to the next recording shown
	// in the same place.
	const [failedId, setFailedId] = useState<number>();
	if (!has_audio || failedId === id) {
		return (
			<span className={classes("muted small px-1.5", className)}>
				{t("notes.recordings.audioUnavailable")}
			</span>
		);
	}
	// The key gives each recording a fresh player with its time at 0. 90500 ms become 90.5
	// seconds; 0 or a missing length becomes undefined, and the player then asks the file itself.
	return (
		<Player
			key={id}
			ref={ref}
			src={`/recordings/${id}`}
			duration={audio_duration_ms ? audio_duration_ms / 1000 : undefined}
			onFail={() => setFailedId(id)}
			className={className}
		/>
	);
}
