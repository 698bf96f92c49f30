/** The engine that transcribes on this machine: whisper.cpp or Parakeet. */
export type LocalTranscriptionProvider = "whisper" | "nvidia";
export type InferenceMode = "providers" | "local" | "self-hosted" | "enterprise";
/** An endpoint that speaks OpenAI's language, or a whisper server on the local network. */
export type SelfHostedType = "openai-compatible" | "lan";
/** What a language model is asked for. */
export type InferenceScope =
	"textAgent" | "dictationCleanup" | "dictationAgent" | "noteFormatting" | "chatIntelligence";

/** The speech engine that the user has selected now, sent along when a recording is transcribed again. */
export interface TranscriptionSettingsSnapshot {
	useLocalWhisper: boolean;
	localTranscriptionProvider: LocalTranscriptionProvider;
	/** The user's own key, or the maker's cloud. */
	cloudTranscriptionMode: "byok" | "orvasi";
	cloudTranscriptionProvider: string;
	cloudTranscriptionModel: string;
	cloudTranscriptionBaseUrl?: string;
	parakeetModel: string;
	whisperModel: string;
	/** "auto" or a language tag. */
	preferredLanguage?: string;
	transcriptionMode?: Exclude<InferenceMode, "enterprise">;
	remoteTranscriptionType?: SelfHostedType;
	remoteTranscriptionUrl?: string;
}
