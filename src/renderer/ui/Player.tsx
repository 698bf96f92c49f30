/*
 * Plays one recording through a hidden audio element, with a button, a clock and a slider around
 * it. The element is the source of truth: button and handle only call it, and its events write the
 * playing state, time and length back into React. Starting one player pauses every other audio
 * element in the document.
 */
import { Pause, Play } from "lucide-react";
import { type Ref, useImperativeHandle, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatClock } from "#utils/lib/formatClock.ts";
import { classes } from "./classes.ts";
import { IconButton } from "./IconButton.tsx";
import { Slider } from "./Slider.tsx";

export interface PlayerHandle {
	/** Plays from there, in seconds. */
	seek: (seconds: number) => void;
}
interface PlayerProps {
	src: string;
	/** In seconds. Without it the beginning is fetched at once, else nothing is before somebody listens. */
	duration?: number;
	onFail?: () => void;
	ref?: Ref<PlayerHandle>;
	className?: string;
}
/** Nobody follows two recordings at once. */
function pauseOthers(current: HTMLAudioElement | null): void {
	// Pausing fires the other element's own pause event, and by that its player's button changes
	// back.
	for (const other of document.querySelectorAll("audio")) if (other !== current) other.pause();
}
export function Player({ src, duration, onFail, ref, className }: PlayerProps) {
	const { t } = useTranslation();
	const sound = useRef<HTMLAudioElement>(null);
	const [isPlaying, setIsPlaying] = useState(false);
	const [time, setTime] = useState(0);
	const [playedDuration, setPlayedDuration] = useState(0);
	// A length from the caller wins over the one the element reports. Until either is known it is
	// 0, which also holds the slider at 0.
	const length = duration ?? playedDuration;
	const play = () => void sound.current?.play().catch(() => {}); // what can't be played at all fails below
	// The time is set at once, so the slider follows the hand without waiting for the element's
	// next time update.
	const seek = (seconds: number) => {
		setTime(seconds);
		if (sound.current) sound.current.currentTime = seconds;
	};
	// Seeking from outside also starts playback, unlike the slider. A negative start such as -2
	// becomes 0.
	useImperativeHandle(ref, () => ({
		seek: (seconds) => {
			seek(Math.max(0, seconds));
			play();
		},
	}));
	return (
		<div className={classes("flex min-w-0 items-center gap-2 text-sm tabular-nums text-muted", className)}>
			{/* biome-ignore lint/a11y/useMediaCaption: its words stand beside it */}
			<audio
				ref={sound}
				src={src}
				preload={duration === undefined ? "metadata" : "none"}
				onPlay={({ currentTarget }) => {
					pauseOthers(currentTarget);
					setIsPlaying(true);
				}}
				onPause={() => setIsPlaying(false)}
				onTimeUpdate={(event) => setTime(event.currentTarget.currentTime)}
				onDurationChange={({ currentTarget: { duration } }) =>
					setPlayedDuration(Number.isFinite(duration) ? duration : 0)
				}
				onError={onFail}
			/>
			<IconButton
				icon={isPlaying ? Pause : Play}
				label={t(isPlaying ? "notes.playback.pause" : "notes.playback.play")}
				onClick={() => (isPlaying ? sound.current?.pause() : play())}
			/>
			<span>{formatClock(time)}</span>
			<Slider
				label={t("notes.playback.scrub")}
				value={Math.min(time, length)}
				max={length}
				onChange={seek}
				say={formatClock}
			/>
			<span>{formatClock(Math.round(length))}</span>
		</div>
	);
}
