// Fills a store with the notes and recordings of many years.

const syllables = "an be co da el fi go ha in jo ka la mo ne or pa qui ro sa te un ve wi xo yu za".split(" ");
const vocabulary = Array.from({ length: syllables.length ** 3 }, (_, index) =>
	[1, syllables.length, syllables.length ** 2]
		.map((step) => syllables[Math.floor(index / step) % syllables.length])
		.join(""),
);
let seed = 7;
/** The same file each time. */
const random = () => {
	seed = (seed + 0x6d2b79f5) | 0;
	let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
	mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
	return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
};
// Common words occur often, as in any language.
const words = (count) =>
	Array.from({ length: count }, () => vocabulary[Math.floor(random() ** 4 * vocabulary.length)]).join(" ");
const time = (minutes) =>
	new Date(Date.UTC(2015, 0, 1) + minutes * 60_000).toISOString().slice(0, 19).replace("T", " ");

/** Ten hours of talk, a line every nine seconds. */
export const tenHours = () =>
	JSON.stringify(
		Array.from({ length: 4000 }, (_, line) => ({
			text: words(80),
			source: line % 2 ? "mic" : "system",
			transcriptionId: 1,
			timestamp: line * 9000,
			speaker: line % 2 ? "you" : "speaker_0",
		})),
	);

/** The next start indexes all notes, as it does with an older file. */
export function stopIndexing(db) {
	const names = db
		.prepare("SELECT name FROM sqlite_master WHERE type = 'trigger' AND name LIKE 'notes_fts%'")
		.all();
	for (const { name } of names) db.exec(`DROP TRIGGER ${name}`);
}

/** `db` has the schema. Every fourth note has a transcript, some belong to others, some are deleted. */
export function fillStore(db, { notes, recordings }) {
	const transcripts = Array.from({ length: 50 }, () =>
		JSON.stringify([{ text: words(4000), source: "mic", speaker: "you" }]),
	);
	const folders = 20;
	const addFolder = db.prepare("INSERT INTO folders (name, sort_order, client_folder_id) VALUES (?, ?, ?)");
	const addNote = db.prepare(
		`INSERT INTO notes (title, content, note_type, created_at, updated_at, folder_id, parent_note_id, transcript,
			audio_duration_seconds, client_note_id, deleted_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
	);
	const addRecording = db.prepare(
		`INSERT INTO transcriptions (text, raw_text, timestamp, audio_duration_ms, provider, model, note_id,
			client_transcription_id) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
	);
	const addBrew = db.prepare(
		"INSERT INTO note_brews (note_id, action_name, content) VALUES (?, 'Generate Notes', ?)",
	);
	db.transaction(() => {
		for (let folder = 3; folder <= folders; folder++)
			addFolder.run(`Folder ${folder}`, folder, `folder-${folder}`);
		for (let id = 1; id <= notes; id++) {
			const isMeeting = id % 4 === 0;
			const isChild = id % 10 === 1 && id > 1;
			const folder = 1 + (Math.floor((id - (isChild ? 1 : 0)) / 10) % folders);
			addNote.run(
				words(5),
				words(200),
				isMeeting ? "meeting" : "personal",
				time(id * 50),
				time(Math.floor(random() * notes) * 50),
				folder,
				isChild ? id - 1 : null,
				isMeeting ? transcripts[id % transcripts.length] : null,
				isMeeting ? 1800 : null,
				`note-${id}`,
				id % 50 === 0 ? time(id * 50) : null,
			);
			if (id % 10 === 0) addBrew.run(id, words(150));
		}
		for (let id = 1; id <= recordings; id++) {
			const text = words(60);
			addRecording.run(
				text,
				text,
				time(id * 100),
				20_000,
				"local",
				`model-${id % 4}`,
				id * 2,
				`recording-${id}`,
			);
		}
	})();
}
