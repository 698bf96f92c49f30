import { bridge } from "#renderer/app/bridge.ts";
import { LEFT_SERVERS } from "#renderer/catalogue/ownServerKey.ts";
import { tellMain } from "#renderer/settings/mainPushes.ts";
import {
	type SettingsValues,
	STORED_KEYS,
	type StoredKey,
	storedRow,
} from "#renderer/settings/settingsState.ts";
import { hydrateFromLocalStorage } from "#renderer/settings/sync.ts";
import type { SettingTexts } from "#utils/account/mergeSettings.ts";
import { settle } from "#utils/lib/settle.ts";

/** Beside the settings: whose they are, and what that account and this computer last agreed on. */
const AGREED = "settingsBackup.agreed";
/** What the account holds for other computers. */
const ELSEWHERE = "settingsBackup.elsewhere";
/** The settings of somebody who has left. They come back with their owner. */
const LEFT = "settingsBackup.left.";
export const isLeftBehind = (key: string): boolean => key.startsWith(LEFT);

/** These say how things stand, whoever is here. */
const OWNED_KEYS = STORED_KEYS.filter((key) => key !== "isSignedIn" && key !== "gcalAccounts");

/** What the first run has asked: whoever comes back has answered it. */
const ANSWERS = ["onboardingCompleted", "languageModelSkipped"];

/** Of these the main process hears only changes: else the icon would stay where the former person had it. */
const TOLD_CHANGES = STORED_KEYS.filter((key) => storedRow(key).tellMain && storedRow(key).onlyIfChanged);
const INITIAL = Object.fromEntries(
	TOLD_CHANGES.map((key) => [key, storedRow(key).initial]),
) as unknown as SettingsValues;

const read = <T>(key: string) => JSON.parse(localStorage.getItem(key) ?? "null") as T | null;
const readAgreement = () => read<{ owner: string; texts: SettingTexts }>(AGREED);

export function readLocal(keys: readonly string[] = STORED_KEYS): SettingTexts {
	const entries = keys.map((key) => [key, localStorage.getItem(key)]);
	return Object.fromEntries(entries.filter(([, text]) => text !== null)) as SettingTexts;
}
export function readAgreed(owner: string): SettingTexts {
	const agreement = readAgreement();
	return agreement?.owner === owner ? agreement.texts : {};
}
export const readElsewhere = () => read<Record<string, unknown>>(ELSEWHERE) ?? {};
export const keepElsewhere = (settings: Record<string, unknown>): void =>
	localStorage.setItem(ELSEWHERE, JSON.stringify(settings));
export const agreeOn = (owner: string, texts: SettingTexts): void =>
	localStorage.setItem(AGREED, JSON.stringify({ owner, texts }));

/** All settings leave with their owner, also what no account has: a folder, a server, words learned without a network. */
export async function putAside(owner: string): Promise<void> {
	const others = [...Object.values(LEFT_SERVERS), ELSEWHERE];
	const left = { texts: readLocal([...OWNED_KEYS, ...others, ...ANSWERS]), agreed: readAgreed(owner) };
	localStorage.setItem(LEFT + owner, JSON.stringify(left));
	for (const key of [...OWNED_KEYS, ...others, AGREED]) localStorage.removeItem(key);
	await settle(bridge.setDictionary([])); // else the next start would take the words from there
	await tellMain(TOLD_CHANGES, INITIAL);
}

/** What lies here is this person's from now on. False: it was somebody else's, whom the windows still show. */
export async function moveIn(owner: string): Promise<boolean> {
	const former = readAgreement()?.owner;
	if (former === owner) return true;
	if (former) await putAside(former);
	const left = read<{ texts: SettingTexts; agreed: SettingTexts }>(LEFT + owner);
	for (const [key, text] of Object.entries(left?.texts ?? {})) localStorage.setItem(key, text);
	localStorage.removeItem(LEFT + owner);
	agreeOn(owner, left?.agreed ?? withoutLists(readLocal()));
	if (left) hydrateFromLocalStorage(OWNED_KEYS, { isRestore: true });
	return !former;
}
/** What changes after this is the user's choice. Of lists the account gets what lies here already. */
const withoutLists = (texts: SettingTexts): SettingTexts =>
	Object.fromEntries(
		Object.entries(texts).filter(([key]) => !Array.isArray(storedRow(key as StoredKey).initial)),
	);
