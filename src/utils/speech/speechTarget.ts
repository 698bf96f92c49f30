import {
	API_ENDPOINTS,
	findProvider,
	type KeyedProvider,
	PROVIDERS,
	type ProviderId,
} from "#config/providers.ts";
import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import { speechModel } from "./speechModel.ts";

/** The largest recording that services take under the user's own key. */
export const OWN_KEY_LIMIT_BYTES = 25 * 1024 * 1024;

/** What the settings say about services; each caller has as many of them as it knows. */
export type SpeechServiceSettings = Partial<
	Pick<
		TranscriptionSettingsSnapshot,
		| "cloudTranscriptionProvider"
		| "cloudTranscriptionModel"
		| "cloudTranscriptionBaseUrl"
		| "transcriptionMode"
		| "remoteTranscriptionUrl"
	>
>;
/** "custom" is the key typed for a server of one's own. */
export type SpeechKeys = (provider: KeyedProvider | "custom") => string | undefined;

export interface SpeechTarget {
	provider: ProviderId;
	/** For messages. */
	label: string;
	/** Of the request, not only its base. */
	url: string;
	/** The key, where one is needed. */
	headers: Record<string, string>;
	model: string;
}

type SpeechRefusalReason = RouteRefusal | "noModel";
/** Nothing was sent. */
export class SpeechRefusal extends Error {
	readonly code: string | undefined;
	constructor(
		readonly reason: SpeechRefusalReason,
		message: string,
	) {
		super(message);
		this.code = reason === "noKey" ? "API_KEY_MISSING" : undefined;
	}
}

/** Speech stays with the user's own server where there is one, whatever provider is still named beside it. */
export const usesOwnServer = ({ transcriptionMode, remoteTranscriptionUrl }: SpeechServiceSettings) =>
	transcriptionMode === "self-hosted" && Boolean(remoteTranscriptionUrl?.trim());

/** The provider that `speechTarget` wants. "lan" is the user's own server. */
export function speechProvider(settings: SpeechServiceSettings): ProviderId {
	const named = settings.cloudTranscriptionProvider || "openai";
	const isOwn = settings.transcriptionMode === "self-hosted" && named !== "custom";
	if (usesOwnServer(settings) || isOwn) return "lan";
	return findProvider(named)?.speech ? (named as ProviderId) : "openai";
}

/** Where a recording goes under the user's own key, with which key, and for which model. Fails with a `SpeechRefusal`. */
export function speechTarget(
	provider: ProviderId,
	settings: SpeechServiceSettings,
	keys: SpeechKeys,
): SpeechTarget {
	const { cloudTranscriptionModel, cloudTranscriptionBaseUrl = "", remoteTranscriptionUrl } = settings;
	if (provider === "lan") return targetAt("lan", remoteTranscriptionUrl, undefined, cloudTranscriptionModel);
	if (provider === "custom") {
		// What the setting holds before anybody has chosen.
		const address = hasOwnAddress(cloudTranscriptionBaseUrl) ? cloudTranscriptionBaseUrl : "";
		return targetAt("custom", address, keys("custom"), cloudTranscriptionModel);
	}
	const route = routeOf({ provider, keyOf: keys });
	if (typeof route === "string") return refuse(route, NAMES[provider] ?? provider);
	// Whoever has only looked at a provider's models hasn't chosen it.
	if (cloudTranscriptionModel?.trim() === "") return refuse("noModel", NAMES[provider] ?? provider);
	const base = provider === "openai" ? API_ENDPOINTS.TRANSCRIPTION_BASE : route.base;
	const url = base + (provider === "openrouter" ? "/chat/completions" : TRANSCRIPTIONS);
	const headers = provider === "mistral" ? { "x-api-key": route.key } : bearer(route.key);
	return {
		provider,
		label: NAMES[provider] ?? provider,
		url,
		headers,
		model: speechModel(provider, cloudTranscriptionModel),
	};
}

/** An address that the user has named, with the key that was typed for it. */
function targetAt(
	provider: "lan" | "custom",
	ownAddress: string | undefined,
	ownKey: string | undefined,
	model: string | undefined,
): SpeechTarget {
	const label = NAMES[provider] ?? provider;
	const route = routeOf({ provider, ownAddress, ownKey, mayNameProvider: true, keyOf: () => undefined });
	if (typeof route === "string") return refuse(route, label);
	const typed = ownAddress?.trim().replace(/\/+$/, "") ?? "";
	const url = /\/audio\/(transcriptions|translations)$/i.test(typed) ? typed : route.base + TRANSCRIPTIONS;
	return { provider, label, url, headers: bearer(route.key), model: speechModel("custom", model) };
}

const TRANSCRIPTIONS = "/audio/transcriptions";
/** Others are called by their id. */
const NAMES: Partial<Record<ProviderId, string>> = {
	mistral: PROVIDERS.mistral.label,
	openrouter: PROVIDERS.openrouter.label,
	lan: "self-hosted",
};
const bearer = (key: string): Record<string, string> => (key ? { Authorization: `Bearer ${key}` } : {});

const INSECURE = "The address of the transcription server must use HTTPS unless it is on the local network.";
function refuse(reason: SpeechRefusalReason, label: string): never {
	const messages: Record<SpeechRefusalReason, string> = {
		unknownProvider: `${label} can't recognise speech`,
		noAddress: "No transcription endpoint configured.",
		insecureAddress: INSECURE,
		loginInAddress: "The address of the transcription server must not hold a name or password.",
		providerAddress: INSECURE,
		noKey: `${label} API key not configured`,
		noModel: `No model is selected for ${label}`,
	};
	throw new SpeechRefusal(reason, messages[reason]);
}
