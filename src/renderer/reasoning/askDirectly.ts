import { findProvider } from "#config/providers.ts";
import { logger } from "#renderer/app/logger.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { isUnreachable } from "#utils/reasoning/serverFailure.ts";
import { askModel } from "#utils/reasoning/wires/askModel.ts";
import type { QuestionForm } from "#utils/reasoning/wires/modelRequest.ts";
import { questionAddress } from "#utils/reasoning/wires/openAiWire.ts";
import { findRoute } from "./findRoute.ts";
import { logReasoning, type ReasoningStrategy } from "./reasoningCall.ts";
import { untilReaderIsLeft } from "./untilReaderIsLeft.ts";

const PREFERENCES = "openAiEndpointPreference";
function readPreferences(): Record<string, unknown> {
	try {
		const stored: unknown = JSON.parse(localStorage.getItem(PREFERENCES) ?? "");
		return stored instanceof Object ? (stored as Record<string, unknown>) : {};
	} catch {
		return {};
	}
}
/** For all windows, and for the next start. */
function rememberForm(base: string, form: QuestionForm): void {
	const preferences = readPreferences();
	if (preferences[base] === form) return;
	try {
		localStorage.setItem(PREFERENCES, JSON.stringify({ ...preferences, [base]: form }));
	} catch {
		// The storage is full: the next request finds out again, and this one's answer must not be lost.
	}
}

const PROBE_LIMIT_MS = 2000;
const probed = new Set<string>();
/** llama.cpp accepts the newer form and ignores half of it. */
async function probeLlamaCppServer(base: string): Promise<void> {
	if (probed.has(base) || readPreferences()[base]) return;
	probed.add(base);
	try {
		const reply = await fetch(`${base}/models`, { signal: AbortSignal.timeout(PROBE_LIMIT_MS) });
		const { data } = (await reply.json()) as { data?: { owned_by?: string }[] };
		if (data?.[0]?.owned_by !== "llamacpp") return;
		rememberForm(base, "chat");
		logReasoning("LLAMACPP_DETECTED_VIA_MODELS", { base });
	} catch {
		// Not every server lists its models.
	}
}

/** Those that a server may know, without one that it is known not to speak. */
async function findForms({ typed }: Route, { base, forms }: ReturnType<typeof questionAddress>) {
	if (forms.length === 1) return forms;
	if (typed) await probeLlamaCppServer(base);
	return readPreferences()[base] === "chat" ? forms.slice(-1) : forms;
}

/** Servers of one's own that work on a dictation's words, whoever still waits for them. */
const loading = new Set<string>();
/** Some give up loading a model when whoever asked hangs up, and would never have it ready: one question at a time stays. */
async function letItLoad<T>(base: string, ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
	loading.add(base);
	const { signal, stop } = untilReaderIsLeft();
	return ask(signal).finally(() => {
		loading.delete(base);
		stop();
	});
}

const SILENCE_MS = 120_000;
/** Servers that nobody has reached just now. Each dictation would wait for them anew. */
const silent = new Map<string, { error: unknown; until: number }>();
const AWAKE_MS = 500;
/** Whatever it answers: it may have been switched on since. */
const isAwake = (base: string) =>
	fetch(`${base}/models`, { signal: AbortSignal.timeout(AWAKE_MS) }).then(
		() => true,
		() => false,
	);

/** Providers, with the user's own key, and servers of their own. */
export const askDirectly: ReasoningStrategy = async ({ text, model, provider, config, signal }) => {
	const route = await findRoute(provider, config);
	const address = questionAddress(route);
	const { base } = address;
	const isHomeCleanup = route.typed !== "" && config.purpose === "cleanup";
	const { error, until = 0 } = silent.get(base) ?? {};
	if (isHomeCleanup && until > Date.now() && !(await isAwake(base))) throw error;
	const forms = await findForms(route, address);
	// These have many models, of which each fails for reasons of its own.
	const name = findProvider(provider)?.text?.wire === "openai" ? model : undefined;
	const mayLoad = isHomeCleanup && !loading.has(base);
	const question = { ...config, route, model, name, text, forms, mayLoad };
	const ask = (signal?: AbortSignal) =>
		askModel(question, { fetch: (url, init) => fetch(url, init), log: logger, signal });
	try {
		const said = await (mayLoad ? letItLoad(base, ask) : ask(signal));
		if (said.form && forms.length > 1) rememberForm(base, said.form);
		return said.text;
	} catch (error) {
		if (isUnreachable(error)) silent.set(base, { error, until: Date.now() + SILENCE_MS });
		throw error;
	}
};
