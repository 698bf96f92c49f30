import "./indicators.css";
import type { CSSProperties } from "react";
import { classes } from "#renderer/ui/classes.ts";

const HEAD =
	"M3 1h7v1h-7zM2 2h10v1h-10zM1 3h12v1h-12zM1 6h12v1h-12zM1 7h10v1h-10zM1 8h12v1h-12zM1 9h13v1h-13zM1 10h11v1h-11zM1 11h11v1h-11zM1 12h10v1h-10zM1 13h9v1h-9zM1 14h7v1h-7z";
/** The two lines that leave room for the eye. */
const AROUND_EYE = "M1 4h6v1h-6zM9 4h6v1h-6zM1 5h6v1h-6zM9 5h7v1h-7z";
const AROUND_LIT_EYE = "M1 4h5v1h-5zM10 4h5v1h-5zM1 5h5v1h-5zM10 5h6v1h-6z";

/** The raven in 16 × 16 pixels. Its eye lights while a microphone is open. */
export function MicPixelIcon({ isLit = false }: { isLit?: boolean }) {
	return (
		<svg className="figure" viewBox="0 0 16 16" aria-hidden="true">
			<path fill="currentColor" d={HEAD + (isLit ? AROUND_LIT_EYE : AROUND_EYE)} />
			{isLit && (
				<>
					<path
						fill="color-mix(in srgb, var(--color-recording) 75%, currentColor)"
						d="M6 4h1v2h-1zM9 4h1v2h-1z"
					/>
					<path fill="var(--color-recording)" d="M7 4h2v2h-2z" />
				</>
			)}
		</svg>
	);
}

export function RecordingIndicator() {
	return (
		<span className="listening">
			<MicPixelIcon isLit />
			<div>
				<i />
				<i />
				<i />
			</div>
		</span>
	);
}

/** Each bar keeps its own time, so that they never march in step. */
export function ProcessingIndicator() {
	return (
		<span className="working">
			{[0, 1, 2, 3].map((bar) => {
				const style = { animationDuration: `${0.55 + 0.08 * bar}s`, animationDelay: `${0.12 * bar}s` };
				return <i key={bar} style={style} />;
			})}
		</span>
	);
}

/** Thin bars that sway while there is something to wait for. */
export function SwayingBars({
	heights,
	seconds,
	className,
}: {
	heights: number[];
	seconds: number;
	className?: string;
}) {
	return (
		<span
			className={classes("swaying", className)}
			aria-hidden="true"
			style={{ "--time": `${seconds}s` } as CSSProperties}
		>
			{heights.map((height, index) => (
				<i key={height} style={{ height, animationDelay: `${-0.11 * index}s` }} />
			))}
		</span>
	);
}
