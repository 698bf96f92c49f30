import type { Outcome } from "#types/result.ts";
import { settle } from "#utils/lib/settle.ts";
import { BODY, EditedText, TITLE, type UnsavedNote } from "#utils/notes/editedText.ts";

const SAVE_DELAY_MS = 1000;
/** Who never pauses is saved as well. */
const LONGEST_DELAY_MS = 5000;
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 10_000;

/** After "failed" it tries again by itself; "gone" says that there is no such note any more. */
export type SaveState = "saving" | "saved" | "failed" | "gone";
interface Row {
	id: number;
	title: string;
	content: string;
}
interface DraftNeeds<T extends Row> {
	updateNote(id: number, updates: { title?: string; content?: string }): Promise<Outcome>;
	onSave(draft: NoteDraft<T>, state: SaveState, error?: string): void;
}

/** A note's title and body from the first letter typed until the store has the last one. Summaries are edited in the same way. */
export class NoteDraft<T extends Row> {
	private readonly title: EditedText;
	private readonly content: EditedText;
	private timer: ReturnType<typeof setTimeout> | undefined;
	private deadline = 0;
	private retryDelay = FIRST_RETRY_MS;
	private unanswered = 0;
	private requests: Promise<unknown> = Promise.resolve();

	constructor(
		private row: T,
		private readonly needs: DraftNeeds<T>,
	) {
		this.title = new EditedText(row.title, TITLE);
		this.content = new EditedText(row.content, BODY);
	}

	/** As it reads now. */
	get note(): T {
		return { ...this.row, title: this.title.now, content: this.content.now };
	}
	get isSettled(): boolean {
		return this.title.isSettled && this.content.isSettled;
	}
	get isStored(): boolean {
		return !this.isUnsaved && this.unanswered === 0;
	}
	private get isUnsaved(): boolean {
		return this.title.isUnsaved || this.content.isUnsaved;
	}

	receive(row: T): void {
		this.row = row;
		this.title.receive(row.title);
		this.content.receive(row.content);
		this._schedule();
	}
	edit(change: { title?: string; content?: string }): void {
		this.title.now = change.title ?? this.title.now;
		this.content.now = change.content ?? this.content.now;
		this._schedule();
	}
	private _schedule(): void {
		clearTimeout(this.timer);
		this.timer = undefined;
		if (!this.isUnsaved) {
			this.deadline = 0;
			return;
		}
		const now = Date.now();
		this.deadline ||= now + LONGEST_DELAY_MS;
		this.timer = setTimeout(() => void this.save(), Math.min(SAVE_DELAY_MS, this.deadline - now));
	}

	/** Now, and answers when everything under way has been answered. */
	async save(): Promise<void> {
		clearTimeout(this.timer);
		this.timer = undefined;
		this.deadline = 0;
		if (this.isUnsaved) this.requests = Promise.all([this.requests, this._send()]);
		await this.requests;
	}
	/** Only what was changed here: another window may have renamed the note a moment ago. */
	private async _send(): Promise<void> {
		const title = this.title.isUnsaved ? this.title.send() : undefined;
		const content = this.content.isUnsaved ? this.content.send() : undefined;
		this.needs.onSave(this, "saving");
		const updates = { ...(title !== undefined && { title }), ...(content !== undefined && { content }) };
		this.unanswered++;
		const answer = await settle(this.needs.updateNote(this.row.id, updates));
		this.unanswered--;
		if (answer.success) {
			this.retryDelay = FIRST_RETRY_MS;
			return this.needs.onSave(this, "saved");
		}
		if (/^(Note|Brew) not found$/.test(answer.error ?? "")) return this.needs.onSave(this, "gone");
		if (title !== undefined) this.title.takeBack(title);
		if (content !== undefined) this.content.takeBack(content);
		this.timer ??= setTimeout(() => void this.save(), this.retryDelay);
		this.needs.onSave(this, "failed", answer.error);
		this.retryDelay = Math.min(this.retryDelay * 2, LONGEST_RETRY_MS);
	}
	get unsaved(): UnsavedNote {
		return { title: this.title.unsaved, content: this.content.unsaved };
	}
	resume({ title, content }: UnsavedNote): void {
		this.title.resume(title);
		this.content.resume(content);
		this._schedule();
	}
	/** For a note that was deleted. */
	stop(): void {
		clearTimeout(this.timer);
	}
}
