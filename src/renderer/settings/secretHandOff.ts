import { create } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { hasOwnAddress } from "#utils/catalogue/ownServer.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { TAKES_CLEANUP_KEY } from "./migrations.ts";
import { neighbours } from "./neighbours.ts";
import type { Secret } from "./settingKinds.ts";
import { SETTINGS } from "./settingsTable.ts";

export type SecretKey = {
	[K in keyof typeof SETTINGS]: (typeof SETTINGS)[K] extends Secret ? K : never;
}[keyof typeof SETTINGS];
export type SecretValues = Record<SecretKey, string>;
export const SECRET_KEYS = (Object.keys(SETTINGS) as SecretKey[]).filter(
	(key) => SETTINGS[key].kind === "secret",
);

/** Keys that belong to the server they were typed for: the settings that name one, and the row that says whose the key is. */
export const SERVER_KEYS = {
	customTranscriptionApiKey: {
		role: "speech",
		serverRow: "speechKeyTypedFor",
		addresses: ["cloudTranscriptionBaseUrl", "speechKeyServer"],
	},
	textAgentCustomApiKey: {
		role: "text",
		serverRow: "textAgentKeyTypedFor",
		addresses: ["textAgentRemoteUrl", "textAgentCloudBaseUrl", "textAgentKeyServer"],
	},
} as const satisfies Partial<Record<SecretKey, object>>;
const hasServer = (key: SecretKey): key is keyof typeof SERVER_KEYS => Object.hasOwn(SERVER_KEYS, key);

/** A row of the shared storage that tells other windows to fetch the secrets again. */
export const SECRETS_SAVED_AT = "secretsSavedAt";
const SAVE_DELAY_MS = 250;
const ENV_DELAY_MS = 1000;

/** Values not handed over yet, and their timers. Once per window. */
const pending = new Map<SecretKey, { value: string; timer?: ReturnType<typeof setTimeout> }>();
/** Those that the main process couldn't store: who typed them must know, and each hand-over tries again. */
export const useRefusedSecrets = create<Partial<SecretValues>>(() => ({}));
let envTimer: ReturnType<typeof setTimeout> | undefined;

const warn = (message: string, error: unknown, details = {}) =>
	logger.warn(message, { ...details, error: errorMessage(error) }, "settings");

async function save(key: SecretKey, value: string): Promise<void> {
	const send = () => {
		if (!hasServer(key)) return bridge[`save${SETTINGS[key].member}`](value);
		const { role, serverRow } = SERVER_KEYS[key];
		return bridge.saveServerKey(role, value, localStorage.getItem(serverRow) ?? "");
	};
	const answer = await send();
	if (answer && !answer.success) throw new Error(answer.error);
	localStorage.setItem(SECRETS_SAVED_AT, String(Date.now()));
}

async function handOver(key: SecretKey, failure: string): Promise<void> {
	const waiting = pending.get(key);
	if (!waiting) return;
	clearTimeout(waiting.timer);
	pending.delete(key);
	try {
		await save(key, waiting.value);
		useRefusedSecrets.setState({ [key]: undefined });
	} catch (error) {
		warn(failure, error, { provider: SETTINGS[key].id });
		if (pending.has(key)) return; // there is a newer one
		if (!hasServer(key)) pending.set(key, { value: waiting.value }); // by then it may be another server's turn
		useRefusedSecrets.setState({ [key]: waiting.value });
	}
}

/** Only the last of several quick changes is handed over; each secret has a timer of its own. */
export function scheduleSecretSave(key: SecretKey, value: string): void {
	clearTimeout(pending.get(key)?.timer);
	const timer = setTimeout(() => void handOver(key, "Failed to persist secret"), SAVE_DELAY_MS);
	pending.set(key, { value, timer });
}

async function saveEnv(): Promise<void> {
	clearTimeout(envTimer);
	envTimer = undefined;
	try {
		await bridge.saveAllKeysToEnv();
	} catch (error) {
		warn("Failed to persist API keys to .env", error);
	}
}
export function scheduleEnvSave(): void {
	clearTimeout(envTimer);
	envTimer = setTimeout(() => void saveEnv(), ENV_DELAY_MS);
}

/** Whoever remembers a provider's key forgets it. */
export function notifyApiKeyChanged(provider?: string): void {
	if (provider) neighbours.reasoning?.clearApiKeyCache(provider);
	window.dispatchEvent(new Event("api-key-changed"));
	scheduleEnvSave();
}

/** Hands over everything that still waits. The messages leave at once, before any that follow. */
export async function flushPendingSecrets(): Promise<void> {
	await Promise.all([...pending.keys()].map((key) => handOver(key, "Failed to flush secret")));
}

// Whoever had to open their keyring, or make room on the disk, comes back to the window then.
window.addEventListener("focus", () => void flushPendingSecrets());
// A window that closes right after a change still hands it over: the messages leave before the page is gone.
onPageLeft(() => {
	void flushPendingSecrets();
	if (envTimer !== undefined) void saveEnv();
});

export async function readSecrets(): Promise<SecretValues> {
	const entries = SECRET_KEYS.map(async (key) => {
		const stored = await bridge[`get${SETTINGS[key].member}`]();
		return [key, pending.get(key)?.value ?? (stored || "")];
	});
	return Object.fromEntries(await Promise.all(entries));
}

/**
 * Earlier versions kept secrets in the shared storage. What the main process lacks is given to it; an entry goes only
 * when its value is known to be safe there.
 */
export async function takeOverStoredSecrets(secrets: SecretValues): Promise<SecretValues> {
	const all = { ...secrets };
	for (const key of SECRET_KEYS) {
		const names = key === "cleanupCustomApiKey" ? [key, "customReasoningApiKey"] : [key];
		const stored = names.map((name) => localStorage.getItem(name)).find(Boolean);
		if (stored && !secrets[key]) {
			all[key] = stored;
			if (!(await isTakenOver(key, stored))) continue;
		}
		for (const name of names) localStorage.removeItem(name);
	}
	for (const role of ["dictationAgent", "noteFormatting", "chatAgent"])
		localStorage.removeItem(`${role}CustomApiKey`); // of models that nobody can choose any more
	if (localStorage.getItem(TAKES_CLEANUP_KEY)) all.textAgentCustomApiKey ||= all.cleanupCustomApiKey;
	localStorage.removeItem(TAKES_CLEANUP_KEY);
	return all;
}

/** Stands for a server that nobody remembers: no other one gets its key. */
const FORGOTTEN = "unknown";
/** Gets only keys that aren't held to any server. */
const ANYBODY = "https://anybody.invalid";

/** Earlier versions don't write down which server a key is for, and drop what is written: it is the one that was in force. */
export async function nameServersOfKeys(secrets: SecretValues): Promise<void> {
	for (const [key, { role, serverRow, addresses }] of Object.entries(SERVER_KEYS)) {
		const known = localStorage.getItem(serverRow);
		if (known !== null && !(await bridge.getServerKey(role, ANYBODY))) continue;
		const rows = addresses.map((row) => localStorage.getItem(row) ?? "");
		localStorage.setItem(serverRow, rows.find(hasOwnAddress) ?? known ?? FORGOTTEN);
		const value = secrets[key as SecretKey];
		if (value) await isTakenOver(key as SecretKey, value);
	}
}

async function isTakenOver(key: SecretKey, value: string): Promise<boolean> {
	try {
		await save(key, value);
		return true;
	} catch (error) {
		warn(`Failed to migrate ${key} into the secure store`, error);
		return false;
	}
}
