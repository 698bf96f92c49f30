import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { selectResolvedLLMConfig, setResolvedLLMConfig } from "#renderer/settings/roles.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { InferenceScope } from "#types/inference.ts";
import {
	type EngineRoute,
	ownProviderOf,
	routeFields,
	routeOfFields,
} from "#utils/catalogue/presets/engineRoutes.ts";

/** Speech recognition for dictation, or a role of the language models. */
export type EngineRoleTarget = { kind: "stt" } | { kind: "llm"; scope: InferenceScope };

export const isRouteAvailable = (route: EngineRoute): boolean =>
	route !== "talvenmarkCloud" || CORVALEN_CLOUD_ROUTE_ENABLED;

/** Says in the settings where a role's work is done. Its models and addresses stay; a route that can't be taken changes nothing. */
export function applyEngineRoute(
	route: EngineRoute,
	target: EngineRoleTarget,
	{ providerId = "" }: { providerId?: string } = {},
): void {
	const settings = getSettings();
	const fields = routeFields(route, providerId, routeSettings(settings, target).provider);
	if (!fields) return;
	if (target.kind === "llm") return setResolvedLLMConfig(target.scope, fields);
	const { mode, provider, cloudMode } = fields;
	settings.setUseLocalWhisper(mode === "local");
	if (mode !== "local") settings.setCloudTranscriptionProvider(provider);
	settings.setTranscriptionMode(mode === "enterprise" ? "providers" : mode);
	if (cloudMode) settings.setCloudTranscriptionMode(cloudMode);
}

/** Null when that route can't be taken: choosers then preselect nothing. */
export function deriveEngineRoute(state: SettingsValues, target: EngineRoleTarget): EngineRoute | null {
	const route = routeOfFields(routeSettings(state, target));
	return isRouteAvailable(route) ? route : null;
}

/** The provider within the route to one; empty when none is chosen. */
export const deriveRouteProvider = (state: SettingsValues, target: EngineRoleTarget): string =>
	ownProviderOf(routeSettings(state, target).provider);

function routeSettings(state: SettingsValues, target: EngineRoleTarget) {
	if (target.kind === "llm") return selectResolvedLLMConfig(state, target.scope);
	return {
		mode: state.useLocalWhisper ? "local" : state.transcriptionMode,
		provider: state.cloudTranscriptionProvider,
		cloudMode: state.cloudTranscriptionMode,
	} as const;
}
