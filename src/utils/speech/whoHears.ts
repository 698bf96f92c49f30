import type { ProviderId } from "#config/providers.ts";
import { hasOwnAddress, isSameServer } from "#utils/catalogue/ownServer.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { chooseRoute, type RecognitionRoute, type RouteSettings } from "#utils/dictation/chooseRoute.ts";
import { speechProvider } from "./speechTarget.ts";

export interface SpeechHearer {
	route: RecognitionRoute;
	provider: ProviderId;
	/** Empty where none is chosen, or where whoever answers chooses it. */
	model: string;
	/** Of a server of the user's own; empty for everybody else. */
	address: string;
}
export type HearerSettings = RouteSettings & { whisperModel?: string; parakeetModel?: string };

/** The one answer to who hears the user, for dictations, notes and conversations alike. */
export function whoHears(settings: HearerSettings): SpeechHearer {
	const { whisperModel = "", parakeetModel = "", cloudTranscriptionModel = "" } = settings;
	const route = chooseRoute(settings);
	if (route === "whisper") return { route, provider: "local", model: whisperModel, address: "" };
	if (route === "parakeet") return { route, provider: "local", model: parakeetModel, address: "" };
	if (route === "account") return { route, provider: "orvasi", model: "", address: "" };
	const provider = speechProvider(settings);
	const named = { lan: settings.remoteTranscriptionUrl, custom: settings.cloudTranscriptionBaseUrl };
	const address = (provider in named && named[provider as keyof typeof named]?.trim()) || "";
	return { route, provider, model: cloudTranscriptionModel, address: hasOwnAddress(address) ? address : "" };
}

/** Whether anybody can be asked: servers of the user's own know their model themselves. */
export const canHear = ({ route, provider, model }: SpeechHearer): boolean =>
	model.trim() !== "" || route === "account" || isOwnServer(provider);

/** Whether it is still the same one, whichever of its models is chosen. */
export const isSameHearer = (one: SpeechHearer, other: SpeechHearer): boolean =>
	one.provider === other.provider &&
	(one.address === other.address || isSameServer(one.address, other.address));
