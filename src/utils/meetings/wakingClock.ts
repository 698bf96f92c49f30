/** More than a busy moment or a clock that is set right. */
const LEAST_MS = 1000;
/** Set back further, the clock gives one time to two moments that lie far apart. */
const MOST_BACK_MS = 10_000;

/** Where in a recording a time of the day lies: no sound comes while the computer sleeps, and nothing stands for it. */
export class WakingClock {
	private time = Date.now();
	private awakeMs = performance.now();
	private readonly sleeps: { since: number; ms: number }[] = [];

	/** For each piece of sound. Answers the last time that can be trusted, once there is one. */
	tick(): number | null {
		const [time, awakeMs] = [Date.now(), performance.now()];
		const ms = time - this.time - (awakeMs - this.awakeMs);
		if (ms < -MOST_BACK_MS) return this.time;
		if (Math.abs(ms) > LEAST_MS) this.sleeps.push({ since: this.time, ms });
		Object.assign(this, { time, awakeMs });
		return null;
	}
	at(time: number): number {
		return this.sleeps.reduce((rest, { since, ms }) => (time > since ? rest - ms : rest), time);
	}
}
