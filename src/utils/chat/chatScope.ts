import type { ChatHandoff, ChatPopoutState, ChatScope, NotesAgentScope } from "#types/chat.ts";
import { sanitizeAttachments } from "./attachments.ts";
import { isRowId, recordOf, textOf } from "./loose.ts";

/** Of a scope that comes from another window or from storage. What isn't one gives all notes. */
export function normalizeChatScope(value: unknown): ChatScope {
	const { kind, folderId, noteId, name, title } = recordOf(value);
	if (kind === "workspace" && isRowId(folderId)) return { kind, folderId, name: textOf(name) };
	if (kind === "note" && isRowId(noteId)) return { kind, noteId, title: textOf(title) };
	return { kind: "all" };
}

/** Two scopes with the same key let the agent read the same notes. */
export function chatScopeKey(scope: ChatScope): string {
	if (scope.kind === "workspace") return `workspace:${scope.folderId}`;
	return scope.kind === "note" ? `note:${scope.noteId}` : "all";
}

export function toNotesAgentScope(scope: ChatScope): NotesAgentScope {
	if (scope.kind === "workspace") return { kind: "workspace", folderId: scope.folderId };
	return scope.kind === "note" ? { kind: "note", noteId: scope.noteId } : { kind: "all" };
}

/** An open chat as another window hands it over; null when there is none. */
export function parseChatHandoff(value: unknown): ChatHandoff | null {
	if (!(value instanceof Object)) return null;
	const { conversationId, scope, attachments, draft, isAnswering } = recordOf(value);
	const id = Number(conversationId);
	return {
		conversationId: isRowId(id) ? id : null,
		scope: normalizeChatScope(scope),
		attachments: sanitizeAttachments(attachments),
		...(textOf(draft) && { draft: textOf(draft) }),
		...(isAnswering === true && { isAnswering }),
	};
}

export const isConversationInVisiblePopout = (
	popout: ChatPopoutState | null,
	conversationId: number | null,
): boolean => conversationId !== null && popout?.visible === true && popout.conversationId === conversationId;
