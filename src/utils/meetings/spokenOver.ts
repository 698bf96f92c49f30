/** By the clock, in milliseconds. */
export interface Span {
	from: number;
	to: number;
}
/** What a microphone hears between two pauses. */
interface Stretch extends Span {
	/** The others spoke, too. */
	isOverOthers: boolean;
}

const PAUSE_MS = 500;
/** Engines leave out coughs and single sounds. */
const SHORTEST_MS = 700;
/** The beginning and the end of a word are quiet. */
const EDGE_MS = 200;

/** Remembers when the microphone heard something. */
export class MicStretches {
	readonly list: Stretch[] = [];

	add({ from, to }: Span, isOverOthers: boolean): void {
		const last = this.list.at(-1);
		if (!last || from > last.to + PAUSE_MS) this.list.push({ from, to, isOverOthers });
		else Object.assign(last, { to, isOverOthers: last.isOverOthers || isOverOthers });
	}
}

const overlapOf = (one: Span, other: Span): number =>
	Math.max(0, Math.min(one.to, other.to) - Math.max(one.from, other.from));

/**
 * Where the microphone heard more than its lines tell while the others spoke, or where a line was left out: their echo, or
 * the user. Lines that begin there lie in it whole.
 */
export function findUntold(
	heard: readonly Stretch[],
	lines: readonly Span[],
	leftOut: readonly Span[],
): Span[] {
	const isDoubtful = (stretch: Stretch) =>
		stretch.isOverOthers || leftOut.some((line) => overlapOf(stretch, line) > 0);
	/** Services answer late: a line is over where the next one begins. */
	const told = lines.map(({ from, to }) => ({
		from,
		to: Math.min(to, ...leftOut.flatMap((next) => (next.from > from ? next.from : []))),
	}));
	const isUntold = (stretch: Stretch) =>
		isDoubtful(stretch) &&
		told.reduce((rest, line) => rest - overlapOf(stretch, line), stretch.to - stretch.from) >= SHORTEST_MS;
	return heard.filter(isUntold).map((stretch) => {
		const span = { from: stretch.from - EDGE_MS, to: stretch.to + EDGE_MS };
		for (const line of lines)
			if (line.from >= span.from && line.from < span.to) span.to = Math.max(span.to, line.to);
		return span;
	});
}
