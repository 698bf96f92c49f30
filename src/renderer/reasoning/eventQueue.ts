/** Events of the bridge, for a reader that takes them one after another. */
export class EventQueue<T> {
	private readonly waiting: T[] = [];
	private wake = () => {};

	readonly put = (event: T): void => {
		this.waiting.push(event);
		this.wake();
	};
	async take(): Promise<T> {
		while (this.waiting.length === 0) {
			await new Promise<void>((resolve) => {
				this.wake = resolve;
			});
		}
		return this.waiting.shift() as T;
	}
}
