import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hasOwnAddress, isSameServer } from "#utils/catalogue/ownServer.ts";

const ROLES = {
	speech: { key: "customTranscriptionApiKey", addresses: ["cloudTranscriptionBaseUrl"] },
	textAgent: { key: "textAgentCustomApiKey", addresses: ["textAgentRemoteUrl", "textAgentCloudBaseUrl"] },
} as const;
type Role = keyof typeof ROLES;
const rowOf = (role: Role) => `${role}KeyServer`;

/** The server that a role works with, or the last one that it did, and the key that was typed for it. */
export function findLastServer(role: Role): { address: string; key: string } {
	const settings = getSettings();
	const { key, addresses } = ROLES[role];
	const inForce = addresses.map((field) => settings[field]).find(hasOwnAddress);
	return { address: inForce ?? localStorage.getItem(rowOf(role)) ?? "", key: settings[key] };
}

/**
 * To be called before a role's address changes. Answers the stored key if it was typed for the next server: it goes to no
 * other one, and is there again when its server is chosen again.
 *
 * @param next empty: the role goes to a provider
 */
export function followOwnServer(role: Role, next: string): string {
	const { address, key } = findLastServer(role);
	localStorage.setItem(rowOf(role), next || address);
	return next && isSameServer(next, address) ? key : "";
}
