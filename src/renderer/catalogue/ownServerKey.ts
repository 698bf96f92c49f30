import { flushPendingSecrets, SERVER_KEYS } from "#renderer/settings/secretHandOff.ts";
import { setterName } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { reloadSecureApiKeys } from "#renderer/settings/sync.ts";
import type { EngineRole } from "#utils/catalogue/engineRole.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";
import { isOwnServer } from "#utils/catalogue/presets/engineRoutes.ts";

const ROLES = {
	speech: "customTranscriptionApiKey",
	text: "textAgentCustomApiKey",
} as const satisfies Record<EngineRole, keyof typeof SERVER_KEYS>;

/** Rows of the shared storage, which leave with their owner. */
export const LEFT_SERVERS = { speech: "speechServerLeft", text: "textAgentServerLeft" } as const;

/** The server that a role's key was typed for, whoever is in force now. */
export function findLastServer(role: EngineRole): { address: string; key: string } {
	const key = ROLES[role];
	return { address: localStorage.getItem(SERVER_KEYS[key].serverRow) ?? "", key: getSettings()[key] };
}

interface LeftServer {
	address: string;
	model: string;
}
/** The server of their own that the user had before somebody else. */
export const findLeftServer = (role: EngineRole): LeftServer | null =>
	JSON.parse(localStorage.getItem(LEFT_SERVERS[role]) ?? "null") as LeftServer | null;
/** To be called with whoever is in force before somebody else is. */
export function rememberServer(role: EngineRole, who: LeftServer & { provider: string }): void {
	const { provider, address, model } = who;
	if (isOwnServer(provider) && address)
		localStorage.setItem(LEFT_SERVERS[role], JSON.stringify({ address, model }));
}

/**
 * To be called before a role's address changes, so that nobody gets the former server's key. Without a key that was typed
 * now, the stored one stays if it is for the same server.
 */
export function keepServerKey(role: EngineRole, server: string, typed?: string): void {
	const key = ROLES[role];
	// A locked keyring shows no key, though there is one.
	if (typed === undefined && isSameServer(server, findLastServer(role).address)) return;
	localStorage.setItem(SERVER_KEYS[key].serverRow, server);
	const save = () => {
		getSettings()[setterName(key)](typed ?? "");
		void flushPendingSecrets().then(reloadSecureApiKeys); // a server that was left brings its key back
	};
	save();
	if (typed === "") save(); // the first time it did
}
