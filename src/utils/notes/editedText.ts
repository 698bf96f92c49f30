import { mergePendingEdit, mergePendingTitle } from "./mergePendingEdit.ts";

type Merge = (base: string, local: string, incoming: string) => string;
export const mergeBody: Merge = (base, local, incoming) =>
	mergePendingEdit({ base, local, incoming }).content;
export const mergeTitle: Merge = mergePendingTitle;

/** What a crash must not take: the words, and signs of the texts that the store may hold in their place. */
export interface UnsavedText {
	now: string;
	over: string[];
}
function signOf(text: string): string {
	let hash = 0;
	for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
	return `${text.length} ${hash}`;
}

/** A text that is edited here while others may write it as well. The store's news come in the order of the writes. */
export class EditedText {
	now: string;
	/** Own writes that the store hasn't reported yet. */
	private readonly sent: string[] = [];

	constructor(
		/** As last reported by the store. */
		private seen: string,
		private readonly merge: Merge,
	) {
		this.now = seen;
	}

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

	get unsaved(): UnsavedText | undefined {
		return this.isSettled ? undefined : { now: this.now, over: [this.seen, ...this.sent].map(signOf) };
	}
	/** After a crash. What others have written since then stays. */
	resume(unsaved: UnsavedText | undefined): void {
		if (unsaved?.over.includes(signOf(this.seen))) this.now = unsaved.now;
	}
}
