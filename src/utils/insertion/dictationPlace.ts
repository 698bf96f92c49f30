/** Where words are meant to go that were dictated there. */
export interface DictationPlace {
	/** In front; 0 while none is, null if that isn't known. Some systems only tell our own ones from all others. */
	window: number | null;
	/** Tells it from later windows that got the number of a closed one. */
	count?: number;
	/** Which of its fields has the keyboard, where another program says so. */
	field?: string | null;
	/** What takes them in our own window: the open note, its title, the chat's question, or another field, such as the search. */
	noteId: number | `title ${number}` | "chat" | "field" | null;
}

/** Why words that were said at one place stay out of the other, if they do. What isn't known counts as the same. */
export function findMove(said: DictationPlace, now: DictationPlace): "elsewhere" | "missed" | null {
	const isOtherWindow = said.window !== now.window || said.count !== now.count;
	if (said.window !== null && isOtherWindow) return "elsewhere";
	const isOtherNote = said.noteId !== null && now.noteId !== null && said.noteId !== now.noteId;
	const isOtherField = said.field && now.field && said.field !== now.field;
	return isOtherNote || isOtherField ? "missed" : null;
}
