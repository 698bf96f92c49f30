import type { InferenceMode, InferenceScope } from "#types/inference.ts";
import { INFERENCE_SCOPES, type RoleField, roleKey } from "#utils/settings/inferenceScopes.ts";
import {
	type SettingKey,
	type SettingsState,
	type SettingsValues,
	setterName,
	storedRow,
} from "./settingsState.ts";
import { useSettingsStore } from "./settingsStore.ts";
import { SETTINGS } from "./settingsTable.ts";

export interface ResolvedLLMConfig {
	scope: InferenceScope;
	mode: InferenceMode;
	provider: string;
	model: string;
	cloudMode?: string;
	cloudBaseUrl?: string;
	remoteUrl?: string;
	customApiKey?: string;
	disableThinking: boolean;
}

/**
 * What a role works with. Each empty field comes from the role it falls back to, except the mode, the key and the
 * thinking flag, which are the role's own. A new record on every call: screens select it with `useShallow`.
 */
export function selectResolvedLLMConfig(state: SettingsValues, scope: InferenceScope): ResolvedLLMConfig {
	const { fallbackScope } = INFERENCE_SCOPES[scope];
	const fallback = fallbackScope && selectResolvedLLMConfig(state, fallbackScope);
	const own = (field: "provider" | "model" | "cloudMode" | "cloudBaseUrl" | "remoteUrl") =>
		state[roleKey(scope, field)] || fallback?.[field];
	return {
		scope,
		mode: state[roleKey(scope, "mode")],
		provider: own("provider") ?? "",
		model: own("model") ?? "",
		cloudMode: own("cloudMode"),
		cloudBaseUrl: own("cloudBaseUrl"),
		remoteUrl: own("remoteUrl"),
		customApiKey: state[roleKey(scope, "customApiKey")] || undefined,
		disableThinking: state[roleKey(scope, "disableThinking")],
	};
}

/** Writes the given fields of a role, all in one change of the state. */
export function setResolvedLLMConfig(scope: InferenceScope, config: Partial<ResolvedLLMConfig>): void {
	const changed: Partial<Record<SettingKey, unknown>> = {};
	const { scope: _scope, ...fields } = config;
	for (const [field, value] of Object.entries(fields)) {
		if (value === undefined) continue;
		const key = roleKey(scope, field as RoleField);
		if (SETTINGS[key].kind === "secret") {
			const setSecret = useSettingsStore.getState()[setterName(key)] as (secret: string) => void;
			setSecret(String(value));
			continue;
		}
		localStorage.setItem(key, storedRow(key as Parameters<typeof storedRow>[0]).write(value));
		changed[key] = value;
	}
	if (Object.keys(changed).length > 0) useSettingsStore.setState(changed as Partial<SettingsState>);
}
