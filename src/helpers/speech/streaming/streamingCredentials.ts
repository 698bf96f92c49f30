/*
 * Gets the credentials that open one or more realtime sessions, from the user's own key or from
 * the cloud. The mode decides first: with "byok" a key is needed, and for OpenAI and Deepgram it
 * is the credential itself, while AssemblyAI exchanges it for a token per session. In any other
 * mode the cloud is asked with the session's authorization. Both kinds of request read their reply
 * leniently, and the provider's branch then insists on the field it needs.
 */
import { PROVIDERS } from "#config/providers.ts";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { classifyAndLog } from "#helpers/speech/cloud/askCloud.ts";
import type { CloudSpeech } from "#helpers/speech/cloud/cloudSpeech.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { SessionOptions } from "./speechService.ts";

export type StreamingProvider = "openai-realtime" | "assemblyai-realtime" | "deepgram-realtime";

export interface CredentialNeeds {
	cloudSpeech: Pick<CloudSpeech, "getUrl" | "getAuthHeader">;
	environmentManager: Pick<EnvironmentManager, "getOpenAIKey" | "getAssemblyAIKey" | "getDeepgramKey">;
}
/**
 * Nothing checks these fields when a reply is parsed, so all are optional and whoever uses one has
 * to refuse its absence.
 */
interface Reply {
	token?: string;
	clientSecret?: string;
	clientSecrets?: string[];
	error?: string;
}
const failure = (message: string, details: object = {}) => Object.assign(new Error(message), details);

/** What opens `streams` sessions at a service: the user's own key, or what is issued for each session. */
export async function fetchRealtimeToken(
	provider: StreamingProvider,
	{ mode, model, language }: SessionOptions,
	needs: CredentialNeeds,
	streams = 1,
): Promise<string[]> {
	// The requests run side by side, and the first that fails fails the whole call: no partial
	// list is answered.
	const forEach = (fetchOne: () => Promise<string>) =>
		Promise.all(Array.from({ length: streams }, () => fetchOne()));
	const { environmentManager: keys, cloudSpeech } = needs;
	const isOwn = mode === "byok";
	switch (provider) {
		case "assemblyai-realtime": {
			// Taken before the requests begin, so a missing key is reported once and nothing is
			// sent. In other modes this is false, which leads to the cloud below.
			const key = isOwn && ownKey("AssemblyAI", keys.getAssemblyAIKey());
			return forEach(async () => {
				const { token } = key ? await askAssemblyAi(key) : await askCloud("streaming-token", cloudSpeech);
				return token || refuse("No AssemblyAI token received");
			});
		}
		case "deepgram-realtime": {
			if (isOwn) return Array(streams).fill(ownKey("Deepgram", keys.getDeepgramKey()));
			return forEach(async () => {
				const { token } = await askCloud("deepgram-streaming-token", cloudSpeech);
				return token || refuse("No Deepgram token received");
			});
		}
		case "openai-realtime": {
			if (isOwn) return Array(streams).fill(ownKey("OpenAI", keys.getOpenAIKey()));
			const asked = { model, language, streams };
			// One request covers all streams, so the cloud has to know their number.
			const { clientSecret, clientSecrets } = await askCloud("openai-realtime-token", cloudSpeech, asked);
			// A single stream is answered in `clientSecret`, several in the list `clientSecrets`.
			// For two streams, a list of one is refused as a whole.
			if (streams === 1) return [clientSecret || refuse("No client secret received")];
			const isEnough = Array.isArray(clientSecrets) && clientSecrets.length >= streams;
			return isEnough ? clientSecrets : refuse("Expected two client secrets for dual-stream");
		}
	}
}

/**
 * Returning `never` lets it stand behind `||` without widening the type of the token.
 */
function refuse(message: string): never {
	throw new Error(message);
}
export const NO_KEY_CODE = "NO_KEY";
function ownKey(name: string, key: string): string {
	// A key of blanks counts as none, and blanks around a real one don't get into the header.
	if (key.trim()) return key.trim();
	throw failure(`No ${name} API key configured. Add your key in Settings.`, { code: NO_KEY_CODE });
}

async function askAssemblyAi(key: string): Promise<Reply> {
	const url = `${PROVIDERS.assemblyai.base}/token?expires_in_seconds=60`;
	// The key goes into the header as it is, without "Bearer" before it.
	const response = await proxyFetch(url, { headers: { Authorization: key } });
	// Read before the status is looked at, because a refusal may carry its own words in `error`.
	const reply = await readReply(response);
	if (response.ok) return reply;
	throw new Error(reply.error || `AssemblyAI token request failed: ${response.status}`);
}

async function askCloud(
	path: string,
	cloud: CredentialNeeds["cloudSpeech"],
	body: object = {},
): Promise<Reply> {
	const base = cloud.getUrl();
	if (!base) throw failure("Corvalen API URL not configured", { code: "NO_API" });
	const access = cloud.getAuthHeader();
	if (!access) throw new Error("Not authenticated");
	const url = `${base}/api/${path}`;
	const headers = { "Content-Type": "application/json", ...access };
	const response = await proxyFetch(url, { method: "POST", headers, body: JSON.stringify(body) }).catch(
		(error: unknown) => {
			// Network failures get one common code and keep the particular one in `networkCode`.
			// What isn't recognised as such is thrown on unchanged.
			const network = classifyAndLog(error, url);
			if (!network) throw error;
			const { code: networkCode, messageKey } = network;
			const message = errorMessage(error) || "Network request failed";
			throw failure(message, { code: "NETWORK_ERROR", networkCode, messageKey });
		},
	);
	// Decided by the status alone, before the body is read, so the code is the same whatever the
	// cloud says with it.
	if (response.status === 401) throw failure("Session expired", { code: "AUTH_EXPIRED" });
	const reply = await readReply(response);
	if (!response.ok) throw new Error(reply.error || `Token request failed: ${response.status}`);
	return reply;
}

async function readReply(response: Response): Promise<Reply> {
	// A body that isn't JSON, such as an error page, becomes an empty reply. The callers then fall
	// back to the status or to the missing field for their message.
	const reply: unknown = await response.json().catch(() => null);
	return reply instanceof Object ? reply : {};
}
