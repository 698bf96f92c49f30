import { cutText } from "#utils/lib/cutText.ts";

const FLOOR = 12;
const MOST_CHARACTERS = 20;

/** Heights of the four bars in per cent: each moves in its own way, and none vanishes in silence. */
export const levelBars = (level: number): number[] =>
	[0, 1, 2, 3].map((bar) =>
		Math.max(FLOOR, Math.min(100, Math.sqrt(level) * 180 * (0.7 + 0.3 * Math.sin(1.7 * bar)))),
	);

export const shortenTitle = (title: string): string =>
	title.length > MOST_CHARACTERS ? `${cutText(title, MOST_CHARACTERS - 1).trimEnd()}…` : title;
