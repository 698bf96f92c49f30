import { findProvider, type KeyedProvider, type KeySetting, keySettingOf } from "#config/providers.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import { type EngineRoute, isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";
import { type RouteRefusal, routeOf } from "#utils/reasoning/routeOf.ts";

export type LocalEngine = "whisper" | "parakeet" | "llm";

/** A server of the user's own. Its key was typed for it and goes to no other one. */
export interface OwnServer {
	address: string;
	key: string;
}

/** What one engine is being given. Nothing of it holds before it is written into the settings. */
export interface EngineDraft {
	/** Null until one is chosen. */
	route: EngineRoute | null;

	localEngine: LocalEngine;
	/** "" where none is chosen. */
	localModels: Record<LocalEngine, string>;

	/** Of the user's own; "" until one is chosen. */
	provider: string;
	/** By provider. */
	models: Record<string, string>;
	server: OwnServer;
	/** The one whose stored key was looked up last, to begin with the one that the settings name. */
	storedServer: OwnServer;
}

/** Where a provider's key is kept; null where it has none, or one that belongs to a server. */
export const providerKeySetting = (provider: string): KeySetting | null =>
	findProvider(provider)?.key ? keySettingOf(provider as KeyedProvider) : null;

/** Why words can't be sent to an address; null when they can. */
export function refuseServer(address: string): RouteRefusal | null {
	const route = routeOf({ provider: "custom", ownAddress: address, keyOf: () => "" });
	return typeof route === "string" ? route : null;
}

/** The stored key comes back with its address, and a key typed since then stays. */
export function withAddress(draft: EngineDraft, address: string): EngineDraft {
	const { server, storedServer: stored } = draft;
	const isStored = isSameServer(address, stored.address);
	const isKeyOwn = server.key !== "" && server.key !== stored.key;
	return { ...draft, server: { address, key: isKeyOwn ? server.key : isStored ? stored.key : "" } };
}

/** What was looked up for an address, unless another one was typed meanwhile. */
export const withStoredServer = (draft: EngineDraft, storedServer: OwnServer): EngineDraft =>
	draft.server.address === storedServer.address
		? withAddress({ ...draft, storedServer }, storedServer.address)
		: draft;

/** What the engine would run. */
export const modelOf = ({ route, localEngine, localModels, provider, models }: EngineDraft): string =>
	(route === "onDevice" ? localModels[localEngine] : models[provider]) ?? "";

const isFilled = (text: string): boolean => text.trim() !== "";

/** Whether the engine could work with it. */
export function isDraftComplete(draft: EngineDraft, keys: Record<KeySetting, string>): boolean {
	if (draft.route === "ownProvider" && isOwnServer(draft.provider)) {
		return refuseServer(draft.server.address) === null; // it may know its model itself
	}
	if (!draft.route || !isFilled(modelOf(draft))) return false;
	if (draft.route === "onDevice") return true;
	const setting = providerKeySetting(draft.provider);
	return !setting || isFilled(keys[setting]);
}
