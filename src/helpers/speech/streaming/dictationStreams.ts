/*
 * Builds one DictationStream for each realtime provider and joins its service to a token fetch
 * that uses the caller's credentials. Because the maps are records over the provider type, a new
 * provider doesn't compile until it has both a service and a stream. Other services can be handed
 * in place of the default ones.
 */
import { assemblyAi } from "./assemblyAi.ts";
import { deepgram } from "./deepgram.ts";
import { DictationStream } from "./dictationStream.ts";
import { openAiRealtime } from "./openAiRealtime.ts";
import type { SpeechService } from "./speechService.ts";
import { type CredentialNeeds, fetchRealtimeToken, type StreamingProvider } from "./streamingCredentials.ts";

/** Every service that can hear a dictation while it is spoken. */
export type DictationStreams = Record<StreamingProvider, DictationStream>;

/** For whoever changes the keys or the account that open their connections. */
export type StreamAccess = Record<StreamingProvider, Pick<DictationStream, "forgetAccess">>;

export const STREAMING_SERVICES: Record<StreamingProvider, SpeechService> = {
	"openai-realtime": openAiRealtime,
	"assemblyai-realtime": assemblyAi,
	"deepgram-realtime": deepgram,
};
export function createDictationStreams(
	needs: CredentialNeeds,
	services = STREAMING_SERVICES,
): DictationStreams {
	const create = (provider: StreamingProvider) =>
		new DictationStream(services[provider], async (options) => {
			// Only the first entry is used. If there is none, the token is an empty string, since
			// the stream expects text.
			const [token = ""] = await fetchRealtimeToken(provider, options, needs);
			return token;
		});
	return {
		"openai-realtime": create("openai-realtime"),
		"assemblyai-realtime": create("assemblyai-realtime"),
		"deepgram-realtime": create("deepgram-realtime"),
	};
}
