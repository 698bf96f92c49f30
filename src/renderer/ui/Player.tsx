import { Pause, Play } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "./classes.ts";
import { IconButton } from "./IconButton.tsx";
import { Slider } from "./Slider.tsx";

const clock = (seconds: number): string => {
	const whole = Math.floor(seconds);
	const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
	const end = String(whole % 60).padStart(2, "0");
	return hours > 0 ? `${hours}:${String(minutes).padStart(2, "0")}:${end}` : `${minutes}:${end}`;
};

interface PlayerProps {
	src: string;
	/** In seconds. Sound that was stored while it was spoken doesn't say its length itself. */
	duration: number;
	onFail?: () => void;
	className?: string;
}
export function Player({ src, duration, onFail, className }: PlayerProps) {
	const { t } = useTranslation();
	const sound = useRef<HTMLAudioElement>(null);
	const [isPlaying, setIsPlaying] = useState(false);
	const [time, setTime] = useState(0);
	const toggle = () => {
		if (isPlaying) sound.current?.pause();
		else sound.current?.play().catch(() => onFail?.());
	};
	const seek = (seconds: number) => {
		setTime(seconds);
		if (sound.current) sound.current.currentTime = seconds;
	};
	return (
		<div className={classes("flex min-w-0 items-center gap-2 text-sm tabular-nums text-muted", className)}>
			{/* biome-ignore lint/a11y/useMediaCaption: its words stand beside it */}
			<audio
				ref={sound}
				src={src}
				preload="none"
				onPlay={() => setIsPlaying(true)}
				onPause={() => setIsPlaying(false)}
				onTimeUpdate={(event) => setTime(event.currentTarget.currentTime)}
			/>
			<IconButton
				icon={isPlaying ? Pause : Play}
				label={t(isPlaying ? "notes.playback.pause" : "notes.playback.play")}
				onClick={toggle}
			/>
			<span>{clock(time)}</span>
			<Slider
				label={t("notes.playback.scrub")}
				value={Math.min(time, duration)}
				max={duration}
				onChange={seek}
				say={clock}
			/>
			<span>{clock(duration)}</span>
		</div>
	);
}
