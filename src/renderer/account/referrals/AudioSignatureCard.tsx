/*
 * Turns a referral code into a grid of levels, draws it as an SVG and plays the same grid through
 * playSignature, so that picture and sound agree. The player holds the running sound and its timer
 * outside React state; state holds just the number of the current play, from which the button and
 * the moving line follow. The button, the end of the line's animation, the timer and unmounting
 * all end a play through the same stop. The frame around it tilts by CSS variables set straight on
 * the element, without a render.
 */
import "./signature.css";
import { Play, Square } from "lucide-react";
import { type PointerEvent, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { buildAudioSignature, SIGNATURE_BANDS, SIGNATURE_STEPS } from "#utils/account/audioSignature.ts";
import { playSignature } from "./playSignature.ts";

/**
 * A square of 6 with 1.5 free on either side fills its pitch of 9, so the grid has even margins at
 * its edges.
 */
const [PITCH, CELL, INSET, RADIUS] = [9, 6, 1.5, 1.2];
const DRAWN_FROM = 0.05;
const FIRST_PLAY_MS = 200;
/** Also ends a play whose line doesn't move. */
const STOP_MS = 3000;
const MAX_TILT_DEGREES = 4;
const text = "referral.card";

interface AudioSignatureProps {
	code: string;
	/** Only when it appears for the first time. */
	playsByItself?: boolean;
	play?: typeof playSignature;
}
/** A referral code as a picture that can be heard. Another code needs another card. */
export function AudioSignatureCard({
	code,
	playsByItself = true,
	play = playSignature,
}: AudioSignatureProps) {
	const { t } = useTranslation();
	// Computed once for the life of the card: a changed code would alter the text but not the
	// picture or the sound. The caller therefore uses the code as key.
	const [signature] = useState(() => buildAudioSignature(code));
	/** Counts the plays, so that each has a line of its own. */
	const [playing, setPlaying] = useState<number | null>(null);
	// The memo keeps sound, timer and count across renders. With a new player on each render the
	// effect below would clean up and stop the play that had just begun.
	const player = useMemo(() => {
		let sound: { stop(): void } | null = null;
		let timer: ReturnType<typeof setTimeout> | undefined;
		let plays = 0;
		const stop = () => {
			clearTimeout(timer);
			sound?.stop();
			sound = null;
			setPlaying(null);
		};
		const start = () => {
			// A click can come before the automatic first play. Without this stop the two would
			// sound together, and the older timer would cut the newer one short.
			stop();
			sound = play(signature);
			timer = setTimeout(stop, STOP_MS);
			// The null from stop and this number can land in one render, so a new number is what
			// makes React replace the line and begin its animation again.
			setPlaying(++plays);
		};
		return { start, stop };
	}, [signature, play]);
	useEffect(() => {
		const timer = playsByItself ? setTimeout(player.start, FIRST_PLAY_MS) : undefined;
		// Clears a first play that is still waiting and silences one that runs, or the sound would
		// outlast the card.
		return () => {
			clearTimeout(timer);
			player.stop();
		};
	}, [player, playsByItself]);

	const isPlaying = playing !== null;
	return (
		<TiltCard>
			<header>
				<b>{t(`${text}.brand`)}</b>
				<span className="text-end">
					<code className="select-all">{code}</code>
					<small>{t(`${text}.signalId`)}</small>
				</span>
			</header>
			<div className="signature-picture">
				<Picture signature={signature} />
				{isPlaying && <i key={playing} onAnimationEnd={player.stop} />}
			</div>
			<footer>
				<IconButton
					icon={isPlaying ? Square : Play}
					label={t(`${text}.${isPlaying ? "stop" : "playSignal"}`)}
					onClick={isPlaying ? player.stop : player.start}
				/>
				{t(`${text}.audioSignature`)}
			</footer>
		</TiltCard>
	);
}

function Picture({ signature }: { signature: readonly number[][] }) {
	// Band 2, step 3 lies at x 28.5 and y 19.5; a level of 0.5 gets the opacity 0.500. Memoized
	// because starting and stopping a play renders the card again with the same signature.
	const cells = useMemo(
		() =>
			signature.flatMap((levels, band) =>
				levels.map((level, step) =>
					level >= DRAWN_FROM ? (
						<rect
							key={`${band} ${step}`}
							x={PITCH * step + INSET}
							y={PITCH * band + INSET}
							width={CELL}
							height={CELL}
							rx={RADIUS}
							opacity={(0.1 + 0.8 * level).toFixed(3)}
						/>
					) : null,
				),
			),
		[signature],
	);
	const size = `0 0 ${PITCH * SIGNATURE_STEPS} ${PITCH * SIGNATURE_BANDS}`;
	return (
		<svg viewBox={size} preserveAspectRatio="none" aria-hidden="true">
			{cells}
		</svg>
	);
}

/** Leans a little towards the pointer. */
function TiltCard({ children }: { children: ReactNode }) {
	const card = useRef<HTMLDivElement>(null);
	const frame = useRef(0);
	const lean = ({ clientX, clientY }: PointerEvent) => {
		// Several moves can arrive before a frame is drawn; dropping the waiting one leaves a
		// single measurement for the latest position.
		cancelAnimationFrame(frame.current);
		frame.current = requestAnimationFrame(() => {
			const box = card.current?.getBoundingClientRect();
			if (!box) return;
			// Fractions of the card from 0 to 1. At the middle of the right edge they are 1 and
			// 0.5, which gives 4deg around y, none around x, and the light at 100% 50%.
			const [across, down] = [(clientX - box.left) / box.width, (clientY - box.top) / box.height];
			const values = {
				"--tilt-x": `${-MAX_TILT_DEGREES * (2 * down - 1)}deg`,
				"--tilt-y": `${MAX_TILT_DEGREES * (2 * across - 1)}deg`,
				"--light": `${100 * across}% ${100 * down}%`,
			};
			for (const [name, value] of Object.entries(values)) card.current?.style.setProperty(name, value);
		});
	};
	const settle = () => {
		// A frame still waiting would tilt the card again after the pointer has left.
		cancelAnimationFrame(frame.current);
		card.current?.removeAttribute("style");
	};
	useEffect(() => () => cancelAnimationFrame(frame.current), []);
	return (
		<div onPointerMove={lean} onPointerLeave={settle}>
			<div ref={card} className="signature">
				{children}
			</div>
		</div>
	);
}
