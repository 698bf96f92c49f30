import { KEYED_PROVIDERS, type KeySetting, keySettingOf } from "#config/providers.ts";
import type { RoleKey } from "#utils/settings/inferenceScopes.ts";
import { hasOwnAddress } from "./ownServer.ts";
import { isOwnServer } from "./presets/engineRoutes.ts";

type Fields = "mode" | "provider" | "model" | "cloudMode" | "cloudBaseUrl" | "remoteUrl";
export type TextAgentAssignment = Record<RoleKey<"textAgent", Fields> | KeySetting, string>;

/** Whether the settings name all that the language model needs. The first line that applies decides. */
export function isTextAgentAssigned(settings: TextAgentAssignment): boolean {
	const { textAgentMode: mode, textAgentProvider: provider } = settings;
	const hasModel = settings.textAgentModel.trim() !== "";
	if (mode === "local" || provider === "local") return hasModel;
	if (isOwnServer(provider)) {
		return hasOwnAddress(settings.textAgentCloudBaseUrl) || hasOwnAddress(settings.textAgentRemoteUrl);
	}
	const keyed = KEYED_PROVIDERS.find((id) => id === provider);
	const needsKey = keyed && settings.textAgentCloudMode === "byok";
	return hasModel && (!needsKey || settings[keySettingOf(keyed)].trim() !== "");
}
