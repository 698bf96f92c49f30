/** More than a busy moment or a clock that is set right. */
const LEAST_MS = 1000;

/** Where in a recording a time of the day lies: no sound comes while the computer sleeps, and nothing stands for it. */
export class WakingClock {
	private time = Date.now();
	private awakeMs = performance.now();
	private readonly sleeps: { since: number; ms: number }[] = [];

	/** For each piece of sound. */
	tick(): void {
		const [time, awakeMs] = [Date.now(), performance.now()];
		const ms = time - this.time - (awakeMs - this.awakeMs);
		if (Math.abs(ms) > LEAST_MS) this.sleeps.push({ since: this.time, ms });
		Object.assign(this, { time, awakeMs });
	}
	at(time: number): number {
		return this.sleeps.reduce((rest, { since, ms }) => (time > since ? rest - ms : rest), time);
	}
}
