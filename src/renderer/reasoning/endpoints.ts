import { ensureV1Suffix } from "#utils/reasoning/baseUrl.ts";
import type { Route } from "#utils/reasoning/routeOf.ts";
import { askServer } from "./askServer.ts";
import { logReasoning } from "./reasoningCall.ts";

/** The two forms of OpenAI's interface. Servers of other makers often know the second one only. */
type EndpointType = "responses" | "chat";
export interface Endpoint {
	url: string;
	type: EndpointType;
}
const PATHS: Record<EndpointType, string> = { responses: "/responses", chat: "/chat/completions" };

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

/** In the order in which they are tried. */
export async function findEndpoints(
	{ base: given, provider }: Route,
	typedAddress: string,
): Promise<{ base: string; endpoints: Endpoint[] }> {
	const isOwn = provider === "custom";
	const typed = typedAddress.replace(/\/+$/, "");
	const exact = (["responses", "chat"] as const).find((type) => typed.toLowerCase().endsWith(PATHS[type]));
	if (exact) return { base: typed, endpoints: [{ url: typed, type: exact }] };
	const base = isOwn ? ensureV1Suffix(given) : given;
	if (isOwn) await probeLlamaCppServer(base);
	const isChatOnly = provider === "openrouter" || readPreferences()[base] === "chat";
	const types = isChatOnly ? (["chat"] as const) : (["responses", "chat"] as const);
	return { base, endpoints: types.map((type) => ({ url: base + PATHS[type], type })) };
}
