import { findChange, mergeApart } from "./mergeApart.ts";
import { mergePendingEdit, mergePendingTitle } from "./mergePendingEdit.ts";

type Merge = (base: string, local: string, incoming: string) => string;
/** Where both sides changed the same words, the typing wins. */
const mergeBody: Merge = (base, local, incoming) => joinBodies(base, local, incoming).text;
/** Two new items of a list have their bullets and boxes in common, and nothing else. */
const lettersOf = (text: string) => text.replace(/[\s\p{P}\p{S}]/gu, "");
/** After a crash nobody sees what is replaced, so that the words from before it stand below. */
const resumeBody: Merge = (base, local, incoming) => {
	const { from, added } = findChange(base, local);
	const words = added.trim();
	// Their copy reaches the disk later than the store, which may hold them as they went on, were corrected and got others below.
	const stored = lettersOf(local.slice(from, findChange(local, incoming).from));
	if (stored && stored.length * 2 >= lettersOf(words).length) return incoming;
	const { text, isWhole } = joinBodies(base, local, incoming);
	if (isWhole) return text;
	return incoming.includes(words) ? incoming : `${incoming.trimEnd()}\n\n${words}`;
};
function joinBodies(base: string, local: string, incoming: string): ReturnType<typeof mergeApart> {
	const { content, reason } = mergePendingEdit({ base, local, incoming });
	if (reason === "appended") {
		// Behind the last word somebody is about to write the next one.
		const end = local.trimEnd().length;
		const blanks = /^[^\S\r\n]*/.exec(local.slice(end))?.[0] ?? "";
		return { text: content.slice(0, end) + blanks + content.slice(end), isWhole: true };
	}
	const isRewritten = reason === "not_append" || reason === "not_block";
	// A line such as "- [ ] call Ann" may have stood there before.
	const isOld = reason === "already_present" && base.includes(incoming.slice(base.trimEnd().length).trim());
	if (!isRewritten && !isOld) return { text: content, isWhole: true };
	// Who writes above a text may have trimmed it: its last line has to be found again.
	const lines = [base, local, incoming].map((text) => `${text.trimEnd()}\n`) as [string, string, string];
	const { text, isWhole } = mergeApart(...lines);
	return { text: text.trimEnd() + local.slice(local.trimEnd().length), isWhole };
}

/** How a text takes in what others have written: while it is being typed, and after a crash. */
interface Merges {
	typing: Merge;
	resume: Merge;
}
export const BODY: Merges = { typing: mergeBody, resume: resumeBody };
export const TITLE: Merges = { typing: mergePendingTitle, resume: mergePendingTitle };

/** What a crash must not take: the words, the text that they changed, and signs of the texts that the store may hold. */
export interface UnsavedText {
	now: string;
	/** Copies from earlier versions lack it. */
	base?: string;
	over: string[];
}
export interface UnsavedNote {
	title?: UnsavedText;
	content?: UnsavedText;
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
		private readonly merges: Merges,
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
		else this.now = this.merges.typing(this.seen, this.now, incoming);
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
		return this.isSettled
			? undefined
			: { now: this.now, base: this.seen, over: [this.seen, ...this.sent].map(signOf) };
	}
	/** After a crash. What others have written since then stays. */
	resume(unsaved: UnsavedText | undefined): void {
		if (!unsaved) return;
		const { now, base, over } = unsaved;
		if (over.includes(signOf(this.seen))) this.now = now;
		else if (base !== undefined) this.now = this.merges.resume(base, now, this.seen);
	}
}
