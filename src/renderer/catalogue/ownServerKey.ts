import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hasOwnAddress, isSameServer } from "#utils/catalogue/ownServer.ts";

const ROLES = {
	speech: { key: "customTranscriptionApiKey", addresses: ["cloudTranscriptionBaseUrl"] },
	textAgent: { key: "textAgentCustomApiKey", addresses: ["textAgentRemoteUrl", "textAgentCloudBaseUrl"] },
} as const;

/**
 * To be called before a role's address changes. Answers the stored key if it was typed for the next server: it goes to no
 * other one, and is there again when its server is chosen again.
 *
 * @param next empty: the role goes to a provider
 */
export function followOwnServer(role: keyof typeof ROLES, next: string): string {
	const settings = getSettings();
	const { key, addresses } = ROLES[role];
	const row = `${role}KeyServer`;
	const inForce = addresses.map((field) => settings[field]).find(hasOwnAddress);
	const server = inForce ?? localStorage.getItem(row) ?? "";
	localStorage.setItem(row, next || server);
	return next && isSameServer(next, server) ? settings[key] : "";
}
