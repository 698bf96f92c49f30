import type { ClipboardFormat, ClipboardSelection, Remover, ShellPage } from "#types/shell.ts";
import type { CopiedText, DesktopClipboard } from "./desktopClipboard.ts";

/** A selection that holds our text for the time of a paste, and then what it held before. */
export class BorrowedSelection {
	private saved: ClipboardFormat[] | null = null;
	private copied: CopiedText | null = null;

	constructor(
		private readonly clipboard: DesktopClipboard,
		private readonly selection: ClipboardSelection,
		private text: string,
		/** Without `isReturned`, the text stays. */
		private readonly options: { isReturned: boolean; page?: ShellPage },
	) {}

	/** Called again, it puts the text there once more, or another one in its place. */
	async fill(text = this.text): Promise<void> {
		const { clipboard, selection, options } = this;
		this.text = text;
		if (options.isReturned && !(await this.copied?.isStillThere()))
			this.saved = await clipboard.read(selection);
		this.copied = await clipboard.writeText(text, selection, options.page, options.isReturned);
	}
	/** The text stays, for the user to paste it and for histories to keep. False where they have copied something since. */
	async leave(): Promise<boolean> {
		const { clipboard, selection, options } = this;
		if (!(await this.copied?.isStillThere())) return false;
		if (options.isReturned) await clipboard.writeText(this.text, selection, options.page);
		return true;
	}

	/** Resolves once that window's program has taken the text; never, while there is none to take. */
	fetched(timeoutMs: number, byWindowId?: number): Promise<boolean> {
		return this.copied?.fetched(timeoutMs, byWindowId) ?? new Promise(() => {});
	}

	/** Others get what the selection held before. Answers how to end that, and nothing where all programs get the same. */
	async keepFor(windowId: number): Promise<Remover[]> {
		const end = this.copied?.keepFor?.(windowId);
		if (!end) return [];
		await this.giveBack();
		return [end];
	}

	/** What the user has copied meanwhile is newer than what we keep. */
	async giveBack(): Promise<void> {
		if (this.saved && (await this.copied?.isStillThere()))
			await this.clipboard.write(this.saved, this.selection);
	}
}
