import type { agent } from "#bridge/contract/agent.ts";
import type { conversations } from "#bridge/contract/conversations.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { askCloudAgent, CloudRefusal, searchWeb, signedOut } from "#helpers/chat/cloudAgentRelay.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { AgentStepEvent, AgentStreamError } from "#types/chat.ts";
import type { ShellApp } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

export interface AgentNeeds {
	databaseManager: Pick<DatabaseManager, "getNote">;
	windowManager: Pick<WindowManager, "createControlPanelWindow" | "sendToControlPanel">;
	tokenStore: Pick<TokenStore, "get">;
	app: Pick<ShellApp, "version">;
	sessionId: string;
}
/** Every event but its id. */
type StepNews = AgentStepEvent extends infer Event
	? Event extends unknown
		? Omit<Event, "streamId">
		: never
	: never;

/** The agent of the account's cloud, which windows reach only through here. */
export const agentHandlers = (hub: AgentNeeds) => {
	const cloud = {
		getApiUrl,
		getToken: () => hub.tokenStore.get(),
		sessionId: hub.sessionId,
		version: hub.app.version,
		fetch: proxyFetch,
		log: debugLogger,
	};
	const steps = new Map<string, AbortController>();

	/** What the cloud refuses is an answer; anything else also belongs into the log. */
	const describe = (failure: unknown, label: string): AgentStreamError => {
		const error = errorMessage(failure);
		if (!(failure instanceof CloudRefusal)) {
			debugLogger.error(label, error, "agent");
			return { error };
		}
		return { error, ...(failure.code && { code: failure.code }) };
	};

	return {
		startAgentStep: fromPage(async (page, streamId, messages, options) => {
			const step = new AbortController();
			steps.set(streamId, step);
			const stopWatching = page.once("destroyed", () => step.abort());
			const tell = (news: StepNews) =>
				sendEvent(page, "cloud-agent-step-event", { streamId, ...news } as AgentStepEvent);
			try {
				const answer = askCloudAgent(messages, options, cloud, step.signal);
				for await (const chunk of answer) tell({ kind: "chunk", chunk });
				tell({ kind: "end" });
			} catch (failure) {
				if (failure === signedOut) tell({ kind: "error", error: signedOut.message, code: "AUTH_EXPIRED" });
				else if (step.signal.aborted) tell({ kind: "end", cancelled: true });
				else tell({ kind: "error", ...describe(failure, "Cloud agent step error") });
			} finally {
				stopWatching();
				if (steps.get(streamId) === step) steps.delete(streamId);
			}
		}),
		cancelAgentStep: (streamId) => steps.get(streamId)?.abort(),

		startAgentStream: fromPage(async (page, messages, options) => {
			const stream = new AbortController();
			const stopWatching = page.once("destroyed", () => stream.abort());
			try {
				const answer = askCloudAgent(messages, options ?? {}, cloud, stream.signal);
				for await (const chunk of answer) sendEvent(page, "cloud-agent-stream-chunk", chunk);
				sendEvent(page, "cloud-agent-stream-end");
			} catch (failure) {
				if (stream.signal.aborted) return; // nobody is left to hear it
				sendEvent(page, "cloud-agent-stream-error", describe(failure, "Cloud agent stream error:"));
			} finally {
				stopWatching();
			}
		}),

		agentWebSearch: (query, numResults = 5) => searchWeb(query, numResults, cloud),
		agentOpenNote: (noteId, isSpoken?: boolean) =>
			attempt(debugLogger, "Failed to open note from agent:", async () => {
				const folderId = hub.databaseManager.getNote(noteId)?.folder_id ?? null;
				await hub.windowManager.createControlPanelWindow();
				hub.windowManager.sendToControlPanel("navigate-to-note", { noteId, folderId, isSpoken });
				return { success: true as const };
			}),
	} satisfies Partial<HandlersOf<typeof agent> & HandlersOf<typeof conversations>>;
};
