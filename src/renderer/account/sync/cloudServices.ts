/*
 * Turns calls for notes, folders and conversations into requests to fixed cloud addresses and
 * hands back the cloud's answer. createCloudServices closes over one Cloud object, the real
 * cloudApi unless another is handed in, and the groups choose verb, path and body for it. List
 * calls build their address through withQuery, so a filter that wasn't given doesn't reach the
 * cloud. Recordings have a group of the same kind that sends nothing. Apart from deleteAll, no
 * method here catches a failure: it reaches the caller.
 */
import * as cloudApi from "#renderer/account/cloudApi.ts";
import type { AgentMessageRole } from "#types/chat.ts";
import type { CloudConversation, CloudFolder, CloudNote, CloudTranscription } from "#types/cloudSync.ts";

export interface Page {
	limit?: number;
	before?: string;
	since?: string;
}
const EVERYTHING = 9999;

const withQuery = (path: string, values: Record<string, string | number | undefined>): string => {
	// Undefined and empty values are dropped, while a 0 would stay. With limit 50 and neither
	// before nor since, /api/notes/list becomes /api/notes/list?limit=50; with nothing left, the
	// path goes without a question mark.
	const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== "");
	const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
	return query ? `${path}?${query}` : path;
};

/** What the cloud keeps, a group of addresses for each kind. */
export const createCloudServices = (cloud: cloudApi.Cloud = cloudApi) => {
	const NotesService = {
		create: (note: object) => cloud.cloudPost<CloudNote>("/api/notes/create", note),
		batchCreate: (notes: readonly object[]) =>
			cloud.cloudPost<{ created: { client_note_id: string; id: string }[] }>("/api/notes/batch-create", {
				notes,
			}),
		update: (id: string, fields: object) => cloud.cloudUpdate("/api/notes/update", { id, ...fields }),
		delete: (id: string) => cloud.cloudDelete<void>("/api/notes/delete", { id }),
		list: ({ limit, before, since }: Page) =>
			cloud.cloudGet<{ notes: CloudNote[] }>(withQuery("/api/notes/list", { limit, before, since })),
		search: (query: string, limit?: number) => cloud.cloudPost("/api/notes/search", { query, limit }),

		/** All at once, or one by one where the cloud can't. */
		deleteAll: async (): Promise<{ deleted: number; errors: number }> => {
			try {
				const answer = await cloud.cloudDelete<{ deleted?: number }>("/api/notes/delete-all");
				return { deleted: answer.deleted ?? 0, errors: 0 };
			} catch {
				// Any failure of the single call leads here, and the notes are then listed in one
				// request. If that fails as well, the whole call rejects.
				const { notes } = await NotesService.list({ limit: EVERYTHING });
				// allSettled lets the other deletions finish when one is refused. With ten notes
				// and three refusals the answer is 7 deleted and 3 errors.
				const ends = await Promise.allSettled(notes.map(({ id }) => NotesService.delete(id)));
				const deleted = ends.filter(({ status }) => status === "fulfilled").length;
				return { deleted, errors: ends.length - deleted };
			}
		},
	};

	const foldersApi = {
		create: (folder: object) => cloud.cloudPost<CloudFolder>("/api/folders/create", folder),
		batchCreate: (folders: readonly object[]) =>
			cloud.cloudPost<{ created: { client_folder_id: string; id: string }[] }>("/api/folders/batch-create", {
				folders,
			}),
		update: (id: string, fields: object) => cloud.cloudUpdate("/api/folders/update", { id, ...fields }),
		delete: (id: string) => cloud.cloudDelete<void>("/api/folders/delete", { id }),
		list: (since?: string) =>
			cloud.cloudGet<{ folders: CloudFolder[] }>(withQuery("/api/folders/list", { since })),
	};

	const conversationsApi = {
		create: (conversation: object) =>
			cloud.cloudPost<CloudConversation>("/api/conversations/create", conversation),
		update: (id: string, fields: object) => cloud.cloudUpdate("/api/conversations/update", { id, ...fields }),
		delete: (id: string) => cloud.cloudDelete<void>("/api/conversations/delete", { id }),
		// The archived flag goes out as the text "true" or not at all: false and undefined make
		// the same request.
		list: ({ limit, before, since, archived, include }: Page & { archived?: boolean; include?: string }) =>
			cloud.cloudGet<{ conversations: CloudConversation[] }>(
				withQuery("/api/conversations/list", {
					limit,
					before,
					archived: archived ? "true" : undefined,
					include,
					since,
				}),
			),
		addMessage: (conversation_id: string, role: AgentMessageRole, content: string, metadata?: object) =>
			cloud.cloudPost("/api/conversations/messages", { conversation_id, role, content, metadata }),
		listMessages: (conversation_id: string) =>
			cloud.cloudGet(withQuery("/api/conversations/messages", { conversation_id })),
		search: (query: string, limit?: number) => cloud.cloudPost("/api/conversations/search", { query, limit }),
	};
	// transcriptionsApi is a const declared further down, so this function can run only after the
	// module has reached that declaration.
	return { NotesService, foldersApi, conversationsApi, transcriptionsApi };
};

/** Recordings stay on this computer: nothing of them is asked for. */
const transcriptionsApi = {
	// Rejects where its neighbours resolve: whoever creates a record expects one with an id, and
	// there is none to give.
	create: (_transcription: object): Promise<CloudTranscription> =>
		Promise.reject(new Error("Local-only mode active")),
	batchCreate: async (
		_transcriptions: readonly object[],
	): Promise<{ created: { client_transcription_id: string; id: string }[] }> => ({ created: [] }),
	list: async (_page: Page): Promise<{ transcriptions: CloudTranscription[] }> => ({ transcriptions: [] }),
	delete: async (_id: string): Promise<void> => {},
	batchDelete: async (_ids: readonly string[]): Promise<{ deleted: string[] }> => ({ deleted: [] }),
};
