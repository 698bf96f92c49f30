import type { AppBridge } from "#bridge/appBridge.ts";

declare global {
	interface Window {
		/** Missing only when a page is opened outside the application. */
		appBridge: AppBridge;
		/** Of the overlay: the application quits once the recording under way is stored. */
		keepRecording?: () => Promise<void>;
		textBeforeCaret?: () => string;
		afterWord?: () => Promise<void>;
		/** Of the control panel: the store couldn't take the words that were written last. */
		isUnsaved?: () => Promise<boolean>;
		/** Of the control panel: where dictated words are pasted. 0 in a field beside the note, such as the search. */
		openNoteId?: () => number | null;
	}
}
