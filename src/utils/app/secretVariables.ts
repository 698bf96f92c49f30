import { KEYED_PROVIDERS, type KeyVariable, PROVIDERS } from "#config/providers.ts";
import type { Environment } from "./releaseChannel.ts";

/** The user's keys, as the environment names them. Kept in encrypted files and moved there in this order. */
export const SECRET_VARIABLES = [
	...KEYED_PROVIDERS.map((provider): KeyVariable => PROVIDERS[provider].key.variable),
	"ASSEMBLYAI_API_KEY",
	"DEEPGRAM_API_KEY",
	"CUSTOM_TRANSCRIPTION_API_KEY",
	"CUSTOM_CLEANUP_API_KEY",
	"TEXT_AGENT_CUSTOM_API_KEY",
	"LEFT_SERVER_KEYS",
	"BEDROCK_ACCESS_KEY_ID",
	"BEDROCK_SECRET_ACCESS_KEY",
	"BEDROCK_SESSION_TOKEN",
	"AZURE_OPENAI_API_KEY",
	"VERTEX_API_KEY",
	"GOOGLE_CALENDAR_CLIENT_ID",
	"GOOGLE_CALENDAR_CLIENT_SECRET",
	"DICTATION_AGENT_CUSTOM_API_KEY",
	"NOTE_FORMATTING_CUSTOM_API_KEY",
	"CHAT_AGENT_CUSTOM_API_KEY",
] as const;
export type SecretVariable = (typeof SECRET_VARIABLES)[number];
export const isSecretVariable = (name: string): name is SecretVariable =>
	(SECRET_VARIABLES as readonly string[]).includes(name);

/** The name under which `CUSTOM_CLEANUP_API_KEY` was kept before. */
export const FORMER_CLEANUP_KEY = "CUSTOM_REASONING_API_KEY";

/** What other programs may see of the environment: no engine, tool or browser needs the user's keys. */
export function withoutSecrets(env: Environment): Environment {
	const kept = { ...env };
	for (const name of [...SECRET_VARIABLES, FORMER_CLEANUP_KEY]) delete kept[name];
	return kept;
}
