const POLL_MS = 60;

/**
 * Tells when the pointer comes onto the pill and when it leaves. Pages can't tell it themselves: each change of the
 * window's size moves the page below a still pointer and looks to it like a leave.
 */
export class PointerWatch {
	private timer: NodeJS.Timeout | undefined;
	private isInside = false;

	constructor(
		private readonly isOnPill: () => boolean,
		private readonly onChange: (isInside: boolean) => void,
	) {}

	start(): void {
		this.timer ??= setInterval(() => this.poll(), POLL_MS).unref();
		this.poll();
	}

	stop(): void {
		clearInterval(this.timer);
		this.timer = undefined;
		this.isInside = false;
	}

	private poll(): void {
		const isInside = this.isOnPill();
		if (isInside === this.isInside) return;
		this.isInside = isInside;
		this.onChange(isInside);
	}
}
