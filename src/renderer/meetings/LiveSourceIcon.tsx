/*
 * Draws a small icon for where a line was heard, with one translated name as both its tooltip and
 * its label for screen readers, which skip the drawing itself.
 */
import { Mic, Volume2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import type { CaptureSource } from "#types/transcript.ts";

interface LiveSourceIconProps {
	source: CaptureSource;
	size?: number;
	className?: string;
}
/** Marks a line as heard by the user's microphone or played by the computer. */
export function LiveSourceIcon({ source, size = 11, className }: LiveSourceIconProps) {
	const { t } = useTranslation();
	// Whatever isn't "mic" counts as the computer's sound, here and for the drawing.
	const name = t(source === "mic" ? "notes.speaker.channelMic" : "notes.speaker.channelSystem");
	const Drawing = source === "mic" ? Mic : Volume2;
	return (
		<span role="img" aria-label={name} title={name} className={classes("inline-flex shrink-0", className)}>
			<Drawing size={size} aria-hidden="true" />
		</span>
	);
}
