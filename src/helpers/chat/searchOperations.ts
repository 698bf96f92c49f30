import { brewsStore } from "#helpers/store/brews/brews.ts";
import { conversationsStore } from "#helpers/store/conversations.ts";
import { foldersStore } from "#helpers/store/notes/folders.ts";
import { notesStore } from "#helpers/store/notes/notes.ts";
import { searchStore } from "#helpers/store/notes/search.ts";
import { speakerNamesStore } from "#helpers/store/notes/speakerNames.ts";
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { NotesAgentToolContext } from "#types/chat.ts";
import { buildNotesAgentTools, callNotesAgentTool, toolSchemas } from "./notesAgentTools.ts";

export type SearchOperations = ReturnType<typeof searchOperations>;

/** What may read through everything that was ever said. */
export function searchOperations(ctx: StoreContext) {
	const notes = notesStore(ctx, { defaultAutoGenerateBrews: 0 });
	const brews = brewsStore(ctx, notes);
	const tools = buildNotesAgentTools({
		...notes,
		...foldersStore(ctx, brews),
		...searchStore(ctx),
		...brews,
		...speakerNamesStore(ctx),
	});
	return {
		toolSchemas: () => toolSchemas(tools),
		callTool: (name: string, args: unknown, context?: Partial<NotesAgentToolContext>) =>
			callNotesAgentTool(tools, name, args, context),
		searchConversations: conversationsStore(ctx).searchAgentConversations,
	};
}
