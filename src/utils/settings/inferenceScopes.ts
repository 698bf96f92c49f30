import type { InferenceScope } from "#types/inference.ts";

export type RoleField =
	| "mode"
	| "provider"
	| "model"
	| "cloudMode"
	| "cloudBaseUrl"
	| "remoteUrl"
	| "customApiKey"
	| "disableThinking";
export type RolePrefix = "textAgent" | "cleanup" | "dictationAgent" | "noteFormatting" | "chatAgent";
export type RoleKey<
	P extends RolePrefix = RolePrefix,
	F extends RoleField = RoleField,
> = `${P}${Capitalize<F>}`;

interface InferenceScopeDefinition {
	/** Its settings are named by this prefix and the field. */
	prefix: RolePrefix;
	/** Gives what the role leaves empty. */
	fallbackScope?: InferenceScope;
}
/** One row for each thing that a language model is asked for. */
export const INFERENCE_SCOPES: Record<InferenceScope, InferenceScopeDefinition> = {
	textAgent: { prefix: "textAgent" },
	dictationCleanup: { prefix: "cleanup", fallbackScope: "textAgent" },
	dictationAgent: { prefix: "dictationAgent", fallbackScope: "textAgent" },
	noteFormatting: { prefix: "noteFormatting", fallbackScope: "textAgent" },
	chatIntelligence: { prefix: "chatAgent", fallbackScope: "textAgent" },
};

const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
export const roleKey = <F extends RoleField>(scope: InferenceScope, field: F): RoleKey<RolePrefix, F> =>
	`${INFERENCE_SCOPES[scope].prefix}${capitalize(field)}` as RoleKey<RolePrefix, F>;
