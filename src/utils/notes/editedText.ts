import { mergePendingEdit, mergePendingTitle } from "./mergePendingEdit.ts";

type Merge = (base: string, local: string, incoming: string) => string;
export const mergeBody: Merge = (base, local, incoming) =>
	mergePendingEdit({ base, local, incoming }).content;
export const mergeTitle: Merge = mergePendingTitle;

/** A text that is edited here while others may write it as well. The store's news come in the order of the writes. */
export class EditedText {
	/** Own writes that the store hasn't reported yet. */
	private readonly sent: string[] = [];

	constructor(
		/** As last reported by the store. */
		private seen: string,
		private readonly merge: Merge,
		public now: string = seen,
	) {}

	/** Of all that is under way, the last own write comes last. */
	get isUnsaved(): boolean {
		return this.now !== (this.sent.at(-1) ?? this.seen);
	}
	/** Until then, what others wrote in the meantime can still arrive. */
	get isSettled(): boolean {
		return this.sent.length === 0 && this.now === this.seen;
	}

	receive(incoming: string): void {
		const own = this.sent.indexOf(incoming);
		if (own >= 0) this.sent.splice(0, own + 1);
		else this.now = this.merge(this.seen, this.now, incoming);
		this.seen = incoming;
	}
	send(): string {
		this.sent.push(this.now);
		return this.now;
	}
	/** It wasn't stored. */
	takeBack(text: string): void {
		const place = this.sent.lastIndexOf(text);
		if (place >= 0) this.sent.splice(place, 1);
	}
}
