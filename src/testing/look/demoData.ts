/*
 * Fills the application's store with invented folders, notes, dictations and a chat. The data and
 * the function are exported side by side: `fill` receives the data as parameters and writes
 * through the application's managers. It proceeds from folders to notes and what hangs on them,
 * then to a failed dictation and a chat about the last note, because later steps need the ids of
 * earlier ones.
 */
import type { Start } from "#main/start.ts";
import type { NoteType } from "#types/store.ts";

/**
 * Title and content suffice. Without a `folder` the note goes to `Personal`, and each sentence in
 * `spoken` becomes a dictation of its own.
 */
interface DemoNote {
	title: string;
	content: string;
	folder?: string;
	type?: NoteType;
	summary?: string;
	spoken?: string[];
	subnotes?: string[];
}

/**
 * The order matters: the failed dictation and the chat in `fill` belong to whichever note stands
 * last, and the chat's texts speak of the kitchen.
 */
const NOTES: DemoNote[] = [
	{
		title: "Reading list",
		content: "- The Periodic Table\n- A Pattern Language\n- ~~The Overstory~~ (lent to Ana)",
	},
	{
		title: "Trip to Lisbon",
		content:
			"Leaving on **Friday at 7:30**.\n\n- [x] Tickets\n- [ ] Ask Ben about the flat\n- [ ] Umbrella, it will rain",
		spoken: ["The train to the airport leaves at six fifteen from platform four."],
	},
	{
		title: "Parents' evening",
		content: "Room 204, bring the form for the excursion.",
		type: "meeting",
		folder: "Meetings",
		spoken: ["The excursion moves to the second week of May.", "Mathematics is going much better."],
	},
	{
		title: "Garden shed",
		content: "Old door stays. Ask for a second offer for the roof before Easter.",
		folder: "House",
	},
	{
		title: "Kitchen refit, week 3",
		content:
			"## Where we are\n\nCabinets are in, the worktop comes on **Thursday**.\n\n## Open points\n\n1. Sockets beside the window\n2. Colour of the tiles: *sage* or *chalk*\n3. Who lets the plasterer in?",
		folder: "House",
		subnotes: ["Paint and tiles", "Costs so far"],
		summary:
			"### In short\n\nThe plasterer starts on Tuesday, provided the sockets are moved first. The worktop comes on Thursday.\n\n### To do\n\n- Call the electrician today\n- Choose the tiles by Wednesday",
		spoken: [
			"The plasterer can start on Tuesday, provided the sockets are moved first.",
			"I called the electrician, she has time on Monday after four.",
			"The worktop comes on Thursday between eight and twelve.",
		],
	},
];

/** A small, believable life, written by the application itself. */
const content = { folders: ["House", "Work"], notes: NOTES, words: ["Lisbon", "Corvalen", "Marguerite"] };

/** Runs inside the application. */
function fill({ made }: Start, { folders, notes, words }: typeof content, voice: Uint8Array): number {
	const { databaseManager: store, audioStorageManager } = made;
	for (const name of folders) store.createFolder(name);
	// Reads all folders back instead of just the new ones, since notes also name `Personal` and
	// `Meetings`, which `content.folders` doesn't list. A name that isn't found gives undefined as
	// the folder id.
	const folderIds = new Map(store.getFolders().map(({ name, id }) => [name, id]));
	// Stays 0 if there are no notes, and the dictation and chat below would then refer to a note
	// 0.
	let last = 0;
	for (const { title, content, folder = "Personal", type, summary, spoken = [], subnotes = [] } of notes) {
		const { note } = store.saveNote(title, content, type, null, null, folderIds.get(folder));
		for (const subnote of subnotes) store.createSubnote(note.id, { title: subnote });
		for (const sentence of spoken) {
			// Created as pending first, because the sound is saved under the id that this returns.
			// The text comes with `finalizeTranscription`, and the same sentence is then handed to
			// the note.
			const { id } = store.createPendingTranscription({ noteId: note.id });
			audioStorageManager.saveAudio(id, voice, null, "wav");
			// The length is the same for every sentence, as all of them share the one recording in
			// `voice`.
			const audio = { hasAudio: true, audioDurationMs: 2700, provider: "local", model: "base" };
			store.updateTranscriptionAudio(id, audio);
			store.finalizeTranscription(id, { text: sentence });
			store.appendDictationToNote(note.id, sentence);
		}
		if (summary) store.createBrew(note.id, null, "Summary", summary);
		// The id of the note itself, not of its subnotes, although those were created after it.
		last = note.id;
	}
	// A dictation that failed, with neither text nor sound, only the message about the error.
	const failed = store.createPendingTranscription({ noteId: last });
	store.finalizeTranscription(failed.id, {
		status: "failed",
		errorMessage: "Local Whisper failed: whisper-server is not running",
	});
	const question = "What is left to decide in the kitchen?";
	const chat = store.createAgentConversation(question, last);
	// The title is repeated by hand, so renaming the last of `NOTES` means changing it here and in
	// `sources` too.
	const attachments = [{ noteId: last, title: "Kitchen refit, week 3", part: "note" as const }];
	store.addAgentMessage(chat.id, "user", question, { attachments });
	// Shared by both tool calls. The arguments are JSON in a string, and the first call replaces
	// them with `{}` after the spread.
	const step = { arguments: '{"query":"tiles"}', status: "completed" as const };
	const sources = [
		{ id: last, title: "Kitchen refit, week 3" },
		{ id: last - 3, title: "Garden shed" },
	];
	// The markers are built from real ids: if the last note has id 5, the text contains
	// `[[note:5]]`.
	store.addAgentMessage(
		chat.id,
		"assistant",
		`Two things are open:\n\n- **The tiles.** Sage or chalk; choose them by Wednesday. [[note:${last}]]\n- **The plasterer.** Nobody has said who lets him in on Tuesday. [[note:${last}]] [[note:${last - 3}]]`,
		{
			toolCalls: [
				{ id: "1", name: "attached_notes", ...step, arguments: "{}", result: "Attached notes read: 1" },
				{ id: "2", name: "search_notes", ...step, result: "Notes found: 2", metadata: { notes: sources } },
			],
			citations: sources.map(({ id }) => id),
			sources,
		},
	);
	// Has a title but no messages.
	store.createAgentConversation("Who has the umbrella?");
	store.setDictionary(words);
	// The caller gets the id of the last note, the one that the chat is about.
	return last;
}

export const demo = { content, fill };
