import { brewsStore } from "#helpers/store/brews/brews.ts";
import { conversationsStore } from "#helpers/store/conversations.ts";
import { foldersStore } from "#helpers/store/notes/folders.ts";
import { notesStore } from "#helpers/store/notes/notes.ts";
import { searchStore } from "#helpers/store/notes/search.ts";
import { speakerNamesStore } from "#helpers/store/notes/speakerNames.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { NotesAgentToolContext } from "#types/chat.ts";
import type { SaidNote } from "#types/store.ts";
import { excerptAround } from "#utils/chat/agentSearch.ts";
import { typedWords } from "#utils/notes/typedWords.ts";
import { existingSegmentsFromNoteTranscript, plainTextOf } from "#utils/transcript/storedTranscript.ts";
import { buildNotesAgentTools, callNotesAgentTool, toolSchemas } from "./notesAgentTools.ts";

/** In a list of what was found, whose rows have room for so many signs. */
const ON_ONE_LINE = { length: 120, lead: 20 };

export type SearchOperations = ReturnType<typeof searchOperations>;

/** What may read through everything that was ever said. */
export function searchOperations(ctx: StoreContext) {
	const search = searchStore(ctx);
	const notes = notesStore(ctx, { defaultAutoGenerateBrews: 0 });
	const brews = brewsStore(ctx, notes);
	const tools = buildNotesAgentTools({
		...notes,
		...foldersStore(ctx, brews),
		...search,
		...brews,
		...speakerNamesStore(ctx),
	});
	return {
		toolSchemas: () => toolSchemas(tools),
		callTool: (name: string, args: unknown, context?: Partial<NotesAgentToolContext>) =>
			callNotesAgentTool(tools, name, args, context),
		searchSaid: (query: string): SaidNote[] =>
			search.searchSaid(query).flatMap((noteId) => {
				const note = notes.getNote(noteId);
				if (!note) return [];
				const { id, title, folder_id, updated_at, transcript } = note;
				const words = plainTextOf(existingSegmentsFromNoteTranscript(transcript));
				return {
					id,
					title,
					folder_id,
					updated_at,
					excerpt: excerptAround(words, typedWords(query), ON_ONE_LINE),
				};
			}),
		searchConversations: conversationsStore(ctx).searchAgentConversations,
	};
}
