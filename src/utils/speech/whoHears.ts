import { CORVALEN_CLOUD_ROUTE_ENABLED } from "#config/productFeatures.ts";
import { BYOK_CLOUD_PROVIDERS, findProvider, type ProviderId } from "#config/providers.ts";
import type { LocalTranscriptionProvider, TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { hasOwnAddress, isSameServer } from "#utils/catalogue/ownServer.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { isLiveModel, lastingModel, speechModel } from "./speechModel.ts";

/** An engine on this computer, the account's cloud, or what the user has a key or an address of. */
export type RecognitionRoute = "whisper" | "parakeet" | "account" | "ownKey";
/** Who hears the user. Whatever is recognised carries it, and whoever recognises asks nothing else. */
export interface SpeechHearer {
	route: RecognitionRoute;
	/** One of `PROVIDERS`: "local" is this computer, "custom" a server of the user's own, at `address`. */
	provider: ProviderId;
	/** Empty where none is chosen, or where whoever answers chooses it. */
	model: string;
	/** Of a server of the user's own; empty for everybody else. */
	address: string;
}

/** The settings that say it together. Stored ones may be of earlier versions, which had less of them. */
export type HearerSettings = Partial<Omit<TranscriptionSettingsSnapshot, "cloudTranscriptionMode">> & {
	cloudTranscriptionMode?: string;
	/** Left out where the cloud says if that isn't so. */
	isSignedIn?: boolean;
};

/** The one answer to who hears the user, for dictations, notes and conversations alike. */
export const whoHears = (settings: HearerSettings): SpeechHearer =>
	settings.useLocalWhisper || settings.transcriptionMode === "local"
		? whoHearsHere(settings)
		: whoHearsElsewhere(settings);

export const onThisComputer = (engine: LocalTranscriptionProvider = "whisper", model = ""): SpeechHearer => ({
	route: engine === "nvidia" ? "parakeet" : "whisper",
	provider: "local",
	model,
	address: "",
});
/** Of a hearer on this computer, as settings name it. */
export const engineOf = ({ route }: SpeechHearer): LocalTranscriptionProvider =>
	route === "parakeet" ? "nvidia" : "whisper";
export const BY_ACCOUNT: SpeechHearer = { route: "account", provider: "orvasi", model: "", address: "" };
/** A provider, or a server of the user's own. Without a model it gets its usual one; an empty one is still to be chosen. */
export function byService(named = "openai", model?: string, server = ""): SpeechHearer {
	const isServer = isOwnServer(named);
	const service = findProvider(named)?.speech ? (named as ProviderId) : "openai";
	const provider = isServer ? "custom" : service;
	return {
		route: "ownKey",
		provider,
		model: model === undefined ? speechModel(provider) : lastingModel(provider, model),
		address: isServer && hasOwnAddress(server) ? server.trim() : "",
	};
}

/** Who hears if it is done on this computer, now or once that is chosen. */
export const whoHearsHere = (settings: HearerSettings): SpeechHearer => {
	const { localTranscriptionProvider: engine, whisperModel, parakeetModel } = settings;
	return onThisComputer(engine, engine === "nvidia" ? parakeetModel : whisperModel);
};
/** The same for services and servers. */
export function whoHearsElsewhere(settings: HearerSettings): SpeechHearer {
	const { cloudTranscriptionModel: model, cloudTranscriptionMode, isSignedIn = true } = settings;
	const named = settings.cloudTranscriptionProvider || "openai";
	// Earlier versions wrote a server of one's own here, too. It hears, whatever provider is still named beside it.
	const server = settings.remoteTranscriptionUrl?.trim();
	if (settings.transcriptionMode === "self-hosted" && (server || named !== "custom"))
		return byService("custom", model, server);
	const isAccount = cloudTranscriptionMode === "orvasi" && !BYOK_CLOUD_PROVIDERS.includes(named);
	if (CORVALEN_CLOUD_ROUTE_ENABLED && isAccount && isSignedIn) return BY_ACCOUNT;
	return byService(named, model, settings.cloudTranscriptionBaseUrl);
}

/** Who can hear while somebody speaks. */
export interface LiveHearer {
	/** "cloud": whoever the account's cloud names, if it does. */
	service: "openai" | "cloud";
	model: string;
	isByAccount: boolean;
}
/** Null: recordings only. Nobody hears live who wouldn't be sent the recording; the account passes it on to OpenAI, too. */
export function whoHearsLive(settings: HearerSettings): LiveHearer | null {
	const { route, provider } = whoHears(settings);
	const isByAccount = route === "account";
	const {
		cloudTranscriptionModel: model = "",
		cloudTranscriptionProvider,
		cloudTranscriptionMode,
	} = settings;
	if (!isLiveModel(model)) return isByAccount ? { service: "cloud", model, isByAccount } : null;
	const named = isByAccount ? cloudTranscriptionProvider || "openai" : provider;
	if (!isByAccount && cloudTranscriptionMode === "orvasi") return null; // until somebody has signed in again
	return named === "openai" ? { service: "openai", model, isByAccount } : null;
}

/** The settings that make somebody hear the user. What belongs to others stays as it is. */
export function settingsOf(hearer: SpeechHearer): Partial<TranscriptionSettingsSnapshot> {
	const { route, provider, model, address } = hearer;
	const here = { useLocalWhisper: true, transcriptionMode: "local" } as const;
	const elsewhere = { useLocalWhisper: false, transcriptionMode: "providers" } as const;
	const localTranscriptionProvider = engineOf(hearer);
	if (route === "whisper") return { ...here, localTranscriptionProvider, whisperModel: model };
	if (route === "parakeet") return { ...here, localTranscriptionProvider, parakeetModel: model };
	// A provider or server of one's own would win over it.
	if (route === "account")
		return { ...elsewhere, cloudTranscriptionMode: "orvasi", cloudTranscriptionProvider: "openai" };
	return {
		...elsewhere,
		...(provider === "custom" && { transcriptionMode: "self-hosted" }),
		cloudTranscriptionMode: "byok",
		cloudTranscriptionProvider: provider,
		cloudTranscriptionModel: model,
		cloudTranscriptionBaseUrl: address,
		remoteTranscriptionUrl: "", // it would win over the one chosen now
	};
}

/** Whether it is still the same one, whichever of its models is chosen. */
export const isSameHearer = (one: SpeechHearer, other: SpeechHearer): boolean =>
	one.provider === other.provider &&
	(one.address === other.address || isSameServer(one.address, other.address));
