/** A brew that the main process runs on its own, as windows hear of it. */
export interface AutoBrewStatus {
	noteId: number;
	/** "idle": it ended without a summary and without a failure. */
	status: "queued" | "processing" | "success" | "error" | "idle";
	actionName?: string;
	message?: string;
	/** How the model's server refused, which its own words may not say. */
	httpStatus?: number;
	/** From 1; only when the note takes more than one call of the model. */
	chunkIndex?: number;
	chunkTotal?: number;
	/** Has a text of its own; others are shown by their message. */
	errorCode?: "brew_too_large" | "brew_context_too_small" | "brew_prompt_crowds_out_note";
	errorParams?: Record<string, number | string>;
	brewId?: number | null;
	noteTitle?: string | null;
	folderId?: number | null;
	/** What was left out so that the note fits. */
	contextTrimmed?: string[];
	droppedBrewCount?: number;
}

export interface AutoBrewRunResult {
	success: boolean;
	/** Not run, by rule: `reason` says by which. */
	skipped?: boolean;
	reason?: string;
	queued?: boolean;
	scheduled?: boolean;
	error?: string;
}
