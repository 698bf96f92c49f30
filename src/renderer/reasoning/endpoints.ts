import {
	type EndpointType,
	type QuestionAddress,
	questionAddress,
} from "#utils/reasoning/questionAddress.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { askServer } from "./askServer.ts";
import { logReasoning } from "./reasoningCall.ts";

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
export const rememberEndpoint = (base: string, type: EndpointType): void => {
	const preferences = readPreferences();
	if (preferences[base] === type) return;
	try {
		localStorage.setItem(PREFERENCES, JSON.stringify({ ...preferences, [base]: type }));
	} catch {
		// The storage is full: the next request finds out again, and this one's answer must not be lost.
	}
};

const PROBE_LIMIT_MS = 2000;
const probed = new Set<string>();
/** llama.cpp accepts the first form and ignores half of it. */
async function probeLlamaCppServer(base: string): Promise<void> {
	if (probed.has(base) || readPreferences()[base]) return;
	probed.add(base);
	try {
		const { json } = await askServer(`${base}/models`, { signal: AbortSignal.timeout(PROBE_LIMIT_MS) });
		const [model] = (json as { data?: { owned_by?: string }[] } | undefined)?.data ?? [];
		if (model?.owned_by !== "llamacpp") return;
		rememberEndpoint(base, "chat");
		logReasoning("LLAMACPP_DETECTED_VIA_MODELS", { base });
	} catch {
		// Not every server lists its models.
	}
}

/** The same without a form that this server is known not to speak. */
export async function findEndpoints(route: Route): Promise<QuestionAddress> {
	const { base, types } = questionAddress(route);
	if (types.length === 1) return { base, types };
	if (route.provider === "custom") await probeLlamaCppServer(base);
	return { base, types: readPreferences()[base] === "chat" ? ["chat"] : types };
}
