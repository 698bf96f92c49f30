import type { BorrowedSelection } from "#helpers/insertion/borrowedSelection.ts";
import type { PasteToolsResult } from "#types/platform.ts";

export interface PasteRequest {
	text: string;
	/** The window that the text is meant for, where it is known; 0 for none. Another one may come to the front at any moment. */
	target: number | null;
	/** Holds the text already. */
	clipboard: BorrowedSelection;
	/** The selection that some terminals paste from. Empty so far: filling it takes the user's selection away. */
	primary: BorrowedSelection;
	/** The target had time to get ready while the text was still coming in. */
	fromStreaming: boolean;
	/** Without permission to paste, leaving the text on the clipboard counts as done. */
	allowClipboardFallback: boolean;
	/** Of the voice agent: whoever can't paste it as it is leaves it on the clipboard. */
	isAnswer: boolean;
}
export interface Pasted {
	/** How, for the log. */
	method: string;
	/** How long an application may take to fetch the text after the keystroke. */
	restoreDelayMs: number;
	/** The clipboard knows when the text is fetched, and the application is about to do it. */
	isFetchSeen?: boolean;
	/** Of the application, where it is known: a clipboard history fetches everything too, and at once. */
	windowId?: number;
}

/** Presses the paste keys in the focused application. */
export interface PastePlatform {
	/** Null when the text was only copied, "elsewhere" when another window is in front by now. Rejects with a message for the user. */
	paste(request: PasteRequest): Promise<Pasted | "elsewhere" | null>;
	checkPasteTools(): Promise<PasteToolsResult>;
	/** Whether the system lets us press keys, where it makes a difference. */
	checkAccessibilityPermissions?(silent: boolean): boolean;
	/** Work that the first paste would otherwise wait for. */
	preWarm(): void;
}
/** Waits between steps. */
export type Wait = (milliseconds: number) => Promise<unknown>;
