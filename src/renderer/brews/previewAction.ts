export type ActionPreviewResult =
	| { ok: true; text: string /** Only the beginning of the note was read. */; truncated: boolean }
	| {
			ok: false;
			/** Names its text below `notes.veskTasks.errors`. */
			code: "noModel" | "previewEmptyNote" | "promptCrowdsOutNote" | "contextTooSmall" | "actionFailed";
			params?: Record<string, string | number>;
	  };
