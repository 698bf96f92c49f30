/** Every name that the application gives a new note, in each language: the note may be older than today's choice. */
const PLACEHOLDER_NOTE_TITLES = new Set(
	[
		["Untitled", "Untitled Note", "New note"],
		["Sin título", "Nota sin título", "Nueva nota"],
		["Sans titre", "Note sans titre", "Nouvelle note"],
		["Unbenannt", "Unbenannte Notiz", "Neue Notiz"],
		["Sem título", "Nota sem título", "Nova nota"],
		["Senza titolo", "Nota senza titolo", "Nuova nota"],
		["Без названия", "Заметка без названия", "Новая заметка"],
		["無題", "無題のノート", "新しいノート"],
		["无标题", "无标题笔记", "新笔记"],
		["未命名", "未命名筆記", "無標題筆記", "新筆記"],
	]
		.flat()
		.map((title) => title.toLowerCase()),
);

export const normalizeTitle = (title: unknown): string =>
	typeof title === "string" ? title.replace(/\s+/g, " ").trim() : "";

/** Whether nobody has named a note yet. Only such notes are given a title. */
export function isPlaceholderNoteTitle(title: unknown): boolean {
	const name = normalizeTitle(title);
	return name === "" || PLACEHOLDER_NOTE_TITLES.has(name.toLowerCase());
}
