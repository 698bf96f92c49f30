import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hasOwnAddress } from "#utils/catalogue/hasOwnAddress.ts";

const ROLES = {
	speech: { key: "customTranscriptionApiKey", addresses: ["cloudTranscriptionBaseUrl"] },
	textAgent: { key: "textAgentCustomApiKey", addresses: ["textAgentRemoteUrl", "textAgentCloudBaseUrl"] },
} as const;

/**
 * To be called before a role's address changes. Answers the key that was typed for the next server, if it is still the one
 * that is stored: a key never goes to another server than its own, and is there again when its server is.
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
	return next !== "" && next === server ? settings[key] : "";
}
