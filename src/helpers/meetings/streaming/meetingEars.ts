/*
 * Chooses and builds what hears a running meeting: an engine on this computer, or a realtime line
 * to a streaming service. Both get the meeting's surroundings, through which they report lines and
 * errors. For a service, prepare can open a line ahead, which create then offers to the
 * microphone's side; both describe the line by way of _lineTo, so that the two descriptions can be
 * compared.
 */
import { STREAMING_SERVICES } from "#helpers/speech/streaming/dictationStreams.ts";
import {
	type CredentialNeeds,
	fetchRealtimeToken,
	type StreamingProvider,
} from "#helpers/speech/streaming/streamingCredentials.ts";
import type { ChunkNeeds } from "#helpers/speech/transcribeBatchChunk.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";
import type { MeetingStreamingOptions } from "#types/meetings.ts";
import type { Log } from "#utils/lib/log.ts";
import type { MeetingEchoLeakDetector } from "#utils/meetings/echoLeakDetector.ts";
import { CAPTURE_SAMPLE_RATE } from "#utils/speech/pcmResampler.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import { LocalEar } from "./localEar.ts";
import { type Line, PreparedLine } from "./preparedLine.ts";
import { RealtimeEar } from "./realtimeEar.ts";
import type { EarNews, SpeechEar } from "./speechEar.ts";

export interface EarNeeds extends ChunkNeeds, CredentialNeeds {
	services?: typeof STREAMING_SERVICES;
	databaseManager: Pick<DatabaseManager, "getKeptSettings">;
	log?: Log;
}
/** What a meeting gives its ear. */
export interface EarSurroundings extends EarNews {
	detector: MeetingEchoLeakDetector;
}

/**
 * Object.hasOwn keeps out names that every object inherits, such as "toString".
 */
export const isSupported = (provider: string): boolean =>
	provider === "local" || Object.hasOwn(STREAMING_SERVICES, provider);

/** Whoever can hear a meeting while it runs. */
export class MeetingEars {
	private readonly prepared = new PreparedLine();

	constructor(private readonly needs: EarNeeds) {}

	create(options: MeetingStreamingOptions, surroundings: EarSurroundings): SpeechEar {
		const { provider, localProvider, localModel: model } = options;
		const { needs } = this;
		if (provider === "local") {
			const hearer = onThisComputer(localProvider, model);
			// LocalEar asks this anew for each clip, so a language changed during the meeting
			// counts from the next clip on. The engine and its model stay those of the start.
			const findChoice = () => {
				const { preferredLanguage } = needs.databaseManager.getKeptSettings();
				return { hearer, language: getBaseLanguageCode(preferredLanguage) };
			};
			return new LocalEar({ ...needs, ...surroundings, findChoice });
		}
		const line = this._lineTo(provider, options);
		// One line is prepared, and it is the microphone's; the other side gets null.
		const takeWarm = (source: string) => (source === "mic" ? this.prepared.take(line) : null);
		return new RealtimeEar({ ...surroundings, ...line, takeWarm, log: needs.log });
	}

	/** Answers whether a line was open already. */
	async prepare(options: MeetingStreamingOptions): Promise<boolean> {
		const { provider } = options;
		// Nothing is opened for an engine on this computer, and the answer is false.
		return provider !== "local" && this.prepared.open(this._lineTo(provider, options));
	}
	close(): void {
		this.prepared.close();
	}

	private _lineTo(provider: StreamingProvider, { mode, model, language }: MeetingStreamingOptions): Line {
		const { services = STREAMING_SERVICES, environmentManager: keys, cloudSpeech } = this.needs;
		const session = { mode, model, language, sampleRate: CAPTURE_SAMPLE_RATE };
		const getToken = async () => {
			const [token = ""] = await fetchRealtimeToken(provider, session, this.needs);
			return token;
		};
		// The keys and the sign-in header become one string, which differs as soon as one of them
		// changes. By that a line opened with a former key can be told from one that is wanted
		// now.
		const known = [keys.getOpenAIKey(), keys.getAssemblyAIKey(), keys.getDeepgramKey()];
		return {
			service: services[provider],
			options: { ...session, getToken },
			access: JSON.stringify([known, cloudSpeech.getAuthHeader()]),
		};
	}
}
