import type { ServerKeyRole } from "#bridge/contract/keys.ts";
import { flushPendingSecrets, SERVER_KEYS } from "#renderer/settings/secretHandOff.ts";
import { setterName } from "#renderer/settings/settingsState.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { isSameServer } from "#utils/catalogue/ownServer.ts";

const ROLES = {
	speech: "customTranscriptionApiKey",
	textAgent: "textAgentCustomApiKey",
} as const satisfies Record<ServerKeyRole, keyof typeof SERVER_KEYS>;

/** The server that a role's key was typed for, whoever is in force now. */
export function findLastServer(role: ServerKeyRole): { address: string; key: string } {
	const key = ROLES[role];
	return { address: localStorage.getItem(SERVER_KEYS[key].serverRow) ?? "", key: getSettings()[key] };
}

/**
 * To be called before a role's address changes, so that nobody gets the former server's key. Without a key that was typed
 * now, the stored one stays if it is for the same server.
 */
export function keepServerKey(role: ServerKeyRole, server: string, typed?: string): void {
	const key = ROLES[role];
	// A locked keyring shows no key, though there is one.
	if (typed === undefined && isSameServer(server, findLastServer(role).address)) return;
	localStorage.setItem(SERVER_KEYS[key].serverRow, server);
	const save = () => {
		getSettings()[setterName(key)](typed ?? "");
		void flushPendingSecrets();
	};
	save();
	if (typed === "") save(); // to begin with, a server that was left brings its key back
}
