/*
 * Puts a store behind asynchronous calls like those a window makes, without any window or second
 * process. The agent's tools are built once over the same store, so what a tool changes is also
 * what `getNote` returns.
 */
import { buildNotesAgentTools, callNotesAgentTool, toolSchemas } from "#helpers/chat/notesAgentTools.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { NotesAgentToolContext } from "#types/chat.ts";

/**
 * Takes the arguments from the store's own method, so a changed signature shows up here when types
 * are checked. A member that isn't a function gives `never`.
 */
type Args<Name extends keyof DatabaseManager> = DatabaseManager[Name] extends (...args: infer A) => unknown
	? A
	: never;

/** What a window needs of a real store to chat about its notes. */
export function bridgeToStore(store: DatabaseManager) {
	const tools = buildNotesAgentTools(store);
	return {
		// `async` turns an error thrown by the store into a rejected promise.
		getNote: async (...args: Args<"getNote">) => store.getNote(...args),
		saveNote: async (...args: Args<"saveNote">) => store.saveNote(...args),
		updateNote: async (...args: Args<"updateNote">) => store.updateNote(...args),
		getFolders: async () => store.getFolders(),
		createFolder: async (...args: Args<"createFolder">) => store.createFolder(...args),
		notesAgentToolSchemas: async () => toolSchemas(tools),
		notesAgentCallTool: async (name: string, args: object, context: NotesAgentToolContext) =>
			callNotesAgentTool(tools, name, args, context),
		createAgentConversation: async (...args: Args<"createAgentConversation">) =>
			store.createAgentConversation(...args),
		getAgentConversation: async (...args: Args<"getAgentConversation">) =>
			store.getAgentConversation(...args),
		addAgentMessage: async (...args: Args<"addAgentMessage">) => store.addAgentMessage(...args),
	};
}
