import { getSettings } from "#renderer/settings/settingsStore.ts";

/** In the storage that both windows share. */
const ASKED_NOTE = "askedNote";
/** Whoever has waited longer than this looks where their words will go. */
const REMEMBERED_MS = 5000;

/** Somebody has asked for this new note, which opens now. */
export const rememberAskedNote = (noteId: number, askedAt: number): void =>
	localStorage.setItem(ASKED_NOTE, JSON.stringify({ noteId, askedAt }));

/** The new note that somebody had asked for when they pressed the key, once dictations go there. */
export function findAskedNote(pressedAt: number): number | null {
	const { noteId, askedAt } = JSON.parse(localStorage.getItem(ASKED_NOTE) ?? "{}");
	const isMeant = askedAt <= pressedAt && pressedAt - askedAt < REMEMBERED_MS;
	return isMeant && getSettings().dictationTargetNoteId === noteId ? noteId : null;
}
