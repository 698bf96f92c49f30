/**
 * Work for one subject runs side by side; work for another one waits until it is done, and is then before all that came
 * later. So nobody loads another model into a server that still answers.
 */
export class SharedTurns {
	private subject = "";
	private running = 0;
	private readonly waiting: { subject: string; begin: () => void }[] = [];

	async run<T>(subject: string, work: () => Promise<T>): Promise<T> {
		await new Promise<void>((begin) => {
			this.waiting.push({ subject, begin });
			this._admit();
		});
		try {
			return await work();
		} finally {
			this.running--;
			this._admit();
		}
	}

	private _admit(): void {
		for (let [next] = this.waiting; next; [next] = this.waiting) {
			if (this.running > 0 && next.subject !== this.subject) return;
			this.waiting.shift();
			this.subject = next.subject;
			this.running++;
			next.begin();
		}
	}
}
