import { API_ENDPOINTS, type KeyedProvider, PROVIDERS, type ProviderId } from "#config/providers.ts";
import { ensureV1Suffix } from "#utils/reasoning/baseUrl.ts";
import { type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";
import { speechModel } from "./speechModel.ts";
import type { SpeechHearer } from "./whoHears.ts";

/** The largest recording that services take under the user's own key. */
export const OWN_KEY_LIMIT_BYTES = 25 * 1024 * 1024;

/** "custom" is the key typed for a server of one's own. */
export type SpeechKeys = (provider: KeyedProvider | "custom") => string | undefined;

export interface SpeechTarget {
	provider: ProviderId;
	/** For messages. */
	label: string;
	/** Of the request, not only its base. */
	url: string;
	/** Where else a server of one's own may take recordings, if it doesn't there. */
	otherUrls?: string[];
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
		this.code = reason === "noKey" ? "API_KEY_MISSING" : reason;
	}
}

/** Where a recording goes under the user's own key, with which key, and for which model. Fails with a `SpeechRefusal`. */
export function speechTarget({ provider, model, address }: SpeechHearer, keys: SpeechKeys): SpeechTarget {
	const label = NAMES[provider] ?? provider;
	const isServer = provider === "custom";
	const own = () => ({ ownAddress: address, ownKey: keys("custom"), mayNameProvider: true });
	const route = routeOf({ provider, keyOf: keys, ...(isServer && own()) });
	if (typeof route === "string") return refuse(route, label);
	const to = { provider, label, model: speechModel(provider, model) };
	if (isServer) {
		const [url, ...otherUrls] = placesOf(address.replace(/\/+$/, ""), route.base);
		return { ...to, url, otherUrls, headers: bearer(route.key) };
	}
	// Whoever has only looked at a provider's models hasn't chosen it.
	if (model.trim() === "") return refuse("noModel", label);
	const base = provider === "openai" ? API_ENDPOINTS.TRANSCRIPTION_BASE : route.base;
	const url = base + (provider === "openrouter" ? "/chat/completions" : TRANSCRIPTIONS);
	const headers = provider === "mistral" ? { "x-api-key": route.key } : bearer(route.key);
	return { ...to, url, headers };
}

const TRANSCRIPTIONS = "/audio/transcriptions";
/** People type a host, a version or the whole place. Whisper.cpp has a place of its own unless it is told otherwise. */
function placesOf(typed: string, base: string): [string, ...string[]] {
	if (/\/(audio\/(transcriptions|translations)|inference)$/i.test(typed)) return [typed];
	const usual = ensureV1Suffix(base) + TRANSCRIPTIONS;
	const others = [base + TRANSCRIPTIONS, `${base.replace(/\/v\d+$/i, "")}/inference`];
	return [usual, ...others.filter((place) => place !== usual)];
}
/** Others are called by their id. */
const NAMES: Partial<Record<ProviderId, string>> = {
	mistral: PROVIDERS.mistral.label,
	openrouter: PROVIDERS.openrouter.label,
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
