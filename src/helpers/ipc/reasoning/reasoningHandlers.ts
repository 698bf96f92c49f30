/*
 * Puts questions from the windows to language models and runs the local model server. Local,
 * Anthropic and enterprise questions share one map of abort controllers, keyed by the id that the
 * window sends, through which a later cancel request finds the running question. Cloud questions
 * go without it and get their address, token and session from the main process. The second set of
 * handlers starts, stops and checks the local server and turns its failures into answers.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { models } from "#bridge/contract/models.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { ModelError } from "#helpers/catalogue/modelError.ts";
import type { ModelManager } from "#helpers/catalogue/modelManager.ts";
import { cloudReason } from "#helpers/reasoning/cloudReason.ts";
import { enterpriseReason } from "#helpers/reasoning/enterpriseReason.ts";
import { findRoute, type KeyHolder } from "#helpers/reasoning/findRoute.ts";
import type { LocalReasoningService } from "#helpers/reasoning/localReasoningService.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { askModel } from "#utils/reasoning/wires/askModel.ts";

const done = { success: true } as const;

/** Models that only the main process can ask: those of this computer, and those behind a login. */
export const reasoningHandlers = (hub: {
	localReasoning: Pick<LocalReasoningService, "processText" | "isAvailable">;
	environmentManager: KeyHolder;
	tokenStore: Pick<TokenStore, "get">;
	app: Pick<ShellApp, "version">;
	sessionId: string;
}) => {
	// Holds only questions that are still running, and only those that came with an id.
	const questions = new Map<string, AbortController>();
	// Gives ask a signal and files its controller under the id for as long as the answer is
	// outstanding. A question without an id runs just the same but can't be canceled.
	const untilCalledOff = <T>(
		id: string | undefined,
		ask: (signal: AbortSignal) => Promise<T>,
	): Promise<T> => {
		const question = new AbortController();
		if (id) questions.set(id, question);
		// finally clears the entry after success, failure and cancel alike; otherwise the map
		// would grow with every question.
		return ask(question.signal).finally(() => id && questions.delete(id));
	};
	return {
		checkLocalReasoningAvailable: () => hub.localReasoning.isAvailable(),
		processLocalReasoning: (text, modelId, _agentName, config) => {
			const ask = (signal: AbortSignal) => hub.localReasoning.processText(text, modelId, config, signal);
			return settle(untilCalledOff(config?.questionId, ask).then((text) => ({ ...done, text })));
		},
		// An id that is unknown or already answered finds no controller, and nothing happens.
		cancelReasoning: (questionId) => questions.get(questionId)?.abort(),
		processAnthropicReasoning: (text, model, _agentName, config) => {
			const ask = async (signal: AbortSignal) => {
				// Nothing that a window sends may name where the key goes.
				const route = findRoute({ provider: "anthropic", address: "" }, hub.environmentManager);
				// The config is spread first, so that text, model and above all the route found
				// here win over fields of the same name from the window.
				const question = { ...config, text, model, route };
				return askModel(question, { fetch: proxyFetch, log: debugLogger, signal });
			};
			return settle(
				untilCalledOff(config?.questionId, ask).then(
					({ text }) => ({ ...done, text }),
					(error: unknown) => {
						// Logged and thrown on, so that settle still sees the failure and the
						// window doesn't get a success.
						debugLogger.error("Anthropic reasoning error:", errorMessage(error), "reasoning");
						throw error;
					},
				),
			);
		},
		processEnterpriseReasoning: (text, model, _agentName, config) =>
			untilCalledOff(config.questionId, (left) => enterpriseReason(text, model, config, left)),
		cloudReason: (text, options) =>
			cloudReason(text, options ?? {}, {
				getApiUrl,
				// A function and not a value: the token is read when it is needed, so a login or
				// logout in between counts.
				getToken: () => hub.tokenStore.get(),
				sessionId: hub.sessionId,
				version: hub.app.version,
				fetch: proxyFetch,
				log: debugLogger,
			}),
	} satisfies Partial<HandlersOf<typeof reasoning> & HandlersOf<typeof cloud>>;
};

/** The server of local models, which windows may also talk to directly. */
export const llamaHandlers = (hub: {
	modelManager: Pick<
		ModelManager,
		"startServer" | "stopServer" | "restartServer" | "getServerStatus" | "ensureLlamaCpp"
	>;
	environmentManager: Pick<EnvironmentManager, "saveAllKeysToEnvFile">;
}) =>
	({
		llamaServerStart: async (modelId) => {
			const access = await settle(
				hub.modelManager.startServer(modelId).then((access) => ({ ...done, ...access })),
			);
			// Not awaited: the window gets its access to the server without waiting for the file
			// to be written.
			inBackground(debugLogger, "Saving the configuration", () =>
				hub.environmentManager.saveAllKeysToEnvFile(),
			);
			return access;
		},
		llamaServerStop: () => settle(hub.modelManager.stopServer().then(() => done)),
		llamaServerStatus: () => hub.modelManager.getServerStatus(),
		// The reset is a restart of the server; nothing else is changed here.
		llamaGpuReset: () => settle(hub.modelManager.restartServer().then(() => done)),
		modelCheckRuntime: async () => {
			try {
				await hub.modelManager.ensureLlamaCpp();
				return { available: true };
			} catch (error) {
				// Only a ModelError has a code and details to give. For any other error the empty
				// object leaves both undefined, and the message alone has to do.
				const { code, details } = error instanceof ModelError ? error : {};
				return { available: false, error: errorMessage(error), code, details };
			}
		},
	}) satisfies Partial<HandlersOf<typeof reasoning> & HandlersOf<typeof models>>;
