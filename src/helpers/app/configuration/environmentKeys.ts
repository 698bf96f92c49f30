/*
 * Ties named settings to environment variables and defines how each value becomes text and is read
 * back. Small factories build the rows of `ENVIRONMENT_SETTINGS`; those for provider keys and kept
 * hotkeys are generated from the config tables. `EnvironmentManager` makes a getter and a saver
 * from each row at run time, and the mapped type at the end declares the same names for the
 * compiler, so both must change together. `PERSISTED_KEYS` separately fixes which variables a
 * rewrite of `.env` writes; a variable outside it is dropped there, apart from the log level.
 */
import { HOTKEYS, KEPT_SLOTS } from "#config/hotkeys.ts";
import { KEYED_PROVIDERS, type KeyMember, PROVIDERS } from "#config/providers.ts";
import { FORMER_CLEANUP_KEY, SECRET_VARIABLES } from "#utils/app/secretVariables.ts";

const PROVIDER_KEYS = KEYED_PROVIDERS.map((provider) => PROVIDERS[provider].key);
/**
 * Feeds both the persisted list and the settings table, so a kept hotkey can't be in one and
 * absent from the other.
 */
const KEPT_HOTKEYS = KEPT_SLOTS.map((slot) => HOTKEYS[slot].kept);

/** What a rewrite of the `.env` file keeps, in the order of its lines. */
export const PERSISTED_KEYS = [
	...SECRET_VARIABLES,
	"CUSTOM_TRANSCRIPTION_KEY_SERVER",
	"TEXT_AGENT_CUSTOM_KEY_SERVER",
	"LOCAL_TRANSCRIPTION_PROVIDER",
	"PARAKEET_MODEL",
	"LOCAL_WHISPER_MODEL",
	"CLEANUP_PROVIDER",
	"LOCAL_CLEANUP_MODEL",
	"DICTATION_AGENT_PROVIDER",
	"LOCAL_DICTATION_AGENT_MODEL",
	"LLAMA_GPU_BACKEND",
	"LLAMA_VULKAN_ENABLED",
	...KEPT_HOTKEYS.map(({ variable }) => variable),
	"ACTIVATION_MODE",
	"FLOATING_ICON_AUTO_HIDE",
	"PANEL_START_POSITION",
	"OVERLAY_SIZE",
	"START_MINIMIZED",
	"MCP_SERVER_ENABLED",
	"UI_LANGUAGE",
	"WHISPER_CUDA_ENABLED",
	"TRANSCRIPTION_GPU_INDEX",
	"INTELLIGENCE_GPU_INDEX",
	"BEDROCK_REGION",
	"BEDROCK_PROFILE",
	"AZURE_OPENAI_ENDPOINT",
	"AZURE_OPENAI_DEPLOYMENT",
	"AZURE_OPENAI_API_VERSION",
	"VERTEX_PROJECT",
	"VERTEX_LOCATION",
	"SUPABASE_URL",
	"SUPABASE_ANON_KEY",
	"R2_UPDATE_URL",
	"GH_UPDATE_OWNER",
	"GH_UPDATE_REPO",
] as const;
export type PersistedKey = (typeof PERSISTED_KEYS)[number];
/** Where this build finds its services; no user has typed them. */
export const SERVICE_ADDRESSES: ReadonlySet<string> = new Set([
	"SUPABASE_URL",
	"SUPABASE_ANON_KEY",
	"R2_UPDATE_URL",
	"GH_UPDATE_OWNER",
	"GH_UPDATE_REPO",
]);

export interface Setting<T> {
	variable: PersistedKey;
	/** Its name in earlier versions, taken over at the start and forgotten at the next save. */
	former?: string;
	/** Start-up needs it: each save also writes the `.env` file. */
	isWrittenAtOnce: boolean;
	/**
	 * Gets an empty string when the variable is unset, so it has to yield a sensible value for
	 * that too.
	 */
	read: (text: string) => T;
	/**
	 * An empty result deletes the variable; one with a line break is refused by the save.
	 */
	write: (value: T) => string;
}
const asIs = (text: string) => text;
/**
 * With `isWrittenAtOnce` false, a plain value lives only in the process environment until
 * something rewrites the file. Secrets don't depend on that, as their save writes an encrypted
 * file of its own.
 */
const text = (variable: PersistedKey, former?: string): Setting<string> => ({
	variable,
	...(former !== undefined && { former }),
	isWrittenAtOnce: false,
	read: asIs,
	write: asIs,
});
const flag = (variable: PersistedKey): Setting<boolean> => ({
	variable,
	isWrittenAtOnce: true,
	// Only the exact text `true` counts: `1`, `TRUE` and an unset variable all read as false.
	read: (value) => value === "true",
	write: String,
});
/**
 * The first value is the default.
 */
const choice = <T extends string>(variable: PersistedKey, first: T, ...others: T[]): Setting<T> => ({
	variable,
	isWrittenAtOnce: true,
	// Needs no test for `first`: when the text equals it, nothing in `others` matches and the
	// fallback gives the same value.
	read: (value) => others.find((other) => other === value) ?? first,
	write: asIs,
});
/**
 * Stands outside the table because its row uses `read` as `write` too, so an unknown mode such as
 * `hold` is stored as `tap`.
 */
const activationMode = choice<"tap" | "push">("ACTIVATION_MODE", "tap", "push");

/** Each row gives `EnvironmentManager` two methods, `get` and `save` before its name. */
export const ENVIRONMENT_SETTINGS = {
	...(Object.fromEntries(PROVIDER_KEYS.map(({ member, variable }) => [member, text(variable)])) as Record<
		KeyMember,
		Setting<string>
	>),
	AssemblyAIKey: text("ASSEMBLYAI_API_KEY"),
	DeepgramKey: text("DEEPGRAM_API_KEY"),
	CustomTranscriptionKey: text("CUSTOM_TRANSCRIPTION_API_KEY"),
	CleanupCustomKey: text("CUSTOM_CLEANUP_API_KEY", FORMER_CLEANUP_KEY),
	TextAgentCustomKey: text("TEXT_AGENT_CUSTOM_API_KEY"),
	/** Written as a query: by role and server. */
	LeftServerKeys: text("LEFT_SERVER_KEYS"),
	CustomTranscriptionKeyServer: { ...text("CUSTOM_TRANSCRIPTION_KEY_SERVER"), isWrittenAtOnce: true },
	TextAgentCustomKeyServer: { ...text("TEXT_AGENT_CUSTOM_KEY_SERVER"), isWrittenAtOnce: true },
	DictationAgentCustomKey: text("DICTATION_AGENT_CUSTOM_API_KEY"),
	NoteFormattingCustomKey: text("NOTE_FORMATTING_CUSTOM_API_KEY"),
	ChatAgentCustomKey: text("CHAT_AGENT_CUSTOM_API_KEY"),
	BedrockAccessKeyId: text("BEDROCK_ACCESS_KEY_ID"),
	BedrockSecretAccessKey: text("BEDROCK_SECRET_ACCESS_KEY"),
	BedrockSessionToken: text("BEDROCK_SESSION_TOKEN"),
	AzureApiKey: text("AZURE_OPENAI_API_KEY"),
	VertexApiKey: text("VERTEX_API_KEY"),
	BedrockRegion: text("BEDROCK_REGION"),
	BedrockProfile: text("BEDROCK_PROFILE"),
	AzureEndpoint: text("AZURE_OPENAI_ENDPOINT"),
	AzureDeployment: text("AZURE_OPENAI_DEPLOYMENT"),
	AzureApiVersion: text("AZURE_OPENAI_API_VERSION"),
	VertexProject: text("VERTEX_PROJECT"),
	VertexLocation: text("VERTEX_LOCATION"),
	SupabaseUrl: text("SUPABASE_URL"),
	SupabaseAnonKey: text("SUPABASE_ANON_KEY"),
	...(Object.fromEntries(
		KEPT_HOTKEYS.map((kept) => {
			// Only some hotkeys have a former name, hence the `in` check before the property is
			// read.
			const former = "former" in kept ? kept.former : undefined;
			// `isWrittenAtOnce` has to follow the spread, since `text` sets it to false.
			return [kept.member, { ...text(kept.variable, former), isWrittenAtOnce: true }];
		}),
	) as Record<(typeof KEPT_HOTKEYS)[number]["member"], Setting<string>>),
	ActivationMode: { ...activationMode, write: activationMode.read },
	FloatingIconAutoHide: flag("FLOATING_ICON_AUTO_HIDE"),
	StartMinimized: flag("START_MINIMIZED"),
	McpServerEnabled: flag("MCP_SERVER_ENABLED"),
	PanelStartPosition: choice("PANEL_START_POSITION", "bottom-right", "center", "bottom-left"),
	OverlaySize: choice("OVERLAY_SIZE", "medium", "small", "large"),
};
type Settings = typeof ENVIRONMENT_SETTINGS;
type ValueOf<S> = S extends Setting<infer T> ? T : never;

/**
 * A failed save may still have changed the running environment: when only the disk write fails,
 * the new value holds until the application ends.
 */
export type SaveResult = { success: true } | { success: false; error: string };
/**
 * Prefixes each row's name: `StartMinimized` becomes `getStartMinimized`, returning a boolean, and
 * `saveStartMinimized`, taking one.
 */
export type SettingMethods = { [K in keyof Settings as `get${K}`]: () => ValueOf<Settings[K]> } & {
	[K in keyof Settings as `save${K}`]: (value: ValueOf<Settings[K]>) => SaveResult;
};
