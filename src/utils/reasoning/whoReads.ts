import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { ENTERPRISE_PROVIDERS, isProvider } from "#config/providers.ts";
import type { InferenceMode } from "#types/inference.ts";
import type { TextChoice } from "#types/settings.ts";
import { lastingModel } from "#utils/catalogue/cloudModels.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";

/** The choice under the settings' names. */
export interface TextSettings {
	textAgentMode: InferenceMode;
	textAgentProvider: string;
	textAgentModel: string;
	textAgentCloudMode: string;
	textAgentCloudBaseUrl: string;
	textAgentRemoteUrl: string;
	isSignedIn: boolean;
}
export const textChoiceOf = (settings: TextSettings) =>
	({
		mode: settings.textAgentMode,
		// Earlier versions have written a server of one's own beside any provider.
		provider: settings.textAgentMode === "self-hosted" ? "custom" : settings.textAgentProvider,
		model: settings.textAgentModel,
		cloudMode: settings.textAgentCloudMode,
		cloudBaseUrl: settings.textAgentCloudBaseUrl,
		remoteUrl: settings.textAgentRemoteUrl,
		isSignedIn: settings.isSignedIn,
	}) satisfies TextChoice;

export interface TextReader {
	/** One of `PROVIDERS`: "local" is this computer, "lan" and "custom" are servers of the user's own, at `address`. */
	provider: string;
	/** Empty where none is chosen, or where whoever answers chooses it. */
	model: string;
	/** Empty for everybody else. */
	address: string;
}

/**
 * The one answer to who reads the user's text: what was dictated, notes and questions alike. A choice that is half made
 * names nobody else.
 */
export function whoReads(choice: TextChoice): TextReader {
	const { mode, provider = "", cloudBaseUrl, remoteUrl } = choice;
	const model = choice.model?.trim() ?? "";
	const serverAt = (...addresses: (string | undefined)[]) => addresses.find(hasOwnAddress)?.trim() ?? "";
	if (mode === "local" || provider === "local") return { provider: "local", model, address: "" };
	if (mode === "self-hosted" || provider === "lan")
		return { provider: "lan", model, address: serverAt(remoteUrl, cloudBaseUrl) };
	if (provider === "custom") return { provider, model, address: serverAt(cloudBaseUrl, remoteUrl) };
	if (isAccount(choice)) return { provider: "orvasi", model, address: "" };
	const isNamed = provider !== "" && provider !== "orvasi";
	const named = isNamed ? provider : mode === "enterprise" ? "bedrock" : "openai";
	return { provider: named, model: lastingModel(named, model), address: "" };
}

/** This computer ("local"), a provider, or a server of the user's own. Without a model nobody reads until one is chosen. */
export const readBy = (named: string, model = "", server = ""): TextReader => ({
	provider: isOwnServer(named) ? "lan" : named,
	model: model.trim(),
	address: isOwnServer(named) && hasOwnAddress(server) ? server.trim() : "",
});

/** The settings that make somebody read the user's text. What belongs to others stays as it is. */
export function settingsOf({ provider, model, address }: TextReader): Partial<TextSettings> {
	if (provider === "local")
		return { textAgentMode: provider, textAgentProvider: provider, textAgentModel: model };
	const mode = ENTERPRISE_PROVIDERS.includes(provider) ? "enterprise" : "providers";
	return {
		textAgentMode: isOwnServer(provider) ? "self-hosted" : mode,
		textAgentProvider: isOwnServer(provider) ? "custom" : provider,
		textAgentModel: model,
		textAgentCloudMode: provider === "orvasi" ? provider : "byok",
		textAgentCloudBaseUrl: address,
		textAgentRemoteUrl: address,
	};
}

/** Only for those who have chosen nothing else: an own key never ends in the cloud. */
function isAccount({ mode = "providers", provider = "", cloudMode, isSignedIn }: TextChoice): boolean {
	if (!CORVALEN_CLOUD_ROUTE_ENABLED || (isProvider(provider) && provider !== "orvasi")) return false;
	return isSignedIn === true && mode === "providers" && (cloudMode || "orvasi") === "orvasi";
}

/** Whether anybody can be asked: some choose the model themselves. */
export const canRead = ({ provider, model, address }: TextReader): boolean =>
	provider === "orvasi" || (provider === "lan" ? address : model) !== "";

/**
 * Whether it is still the same one, whichever of its models is chosen. This computer holds one model at a time: another one
 * ends what the former still says.
 */
export const isSameReader = (one: TextReader, other: TextReader): boolean =>
	one.provider === other.provider &&
	one.address === other.address &&
	(one.provider !== "local" || !one.model || !other.model || one.model === other.model);

/** As requests name whoever answers them. */
export const readerConfig = ({ provider, address }: TextReader) => ({
	provider,
	...(provider === "lan" && { lanUrl: address }),
	...(provider === "custom" && { baseUrl: address }),
});
