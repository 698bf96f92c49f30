import { type TextReader, type TextSettings, textChoiceOf, whoReads } from "#utils/reasoning/whoReads.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { type SpeechHearer, whoHears } from "#utils/speech/whoHears.ts";

/** Settings by name, as the windows' shared storage holds them. */
export type SettingTexts = Record<string, string>;

/**
 * What says how things stand on one computer: its sign-ins, folders, microphones and the numbers of its notes, which
 * speech engine and models it has, and whether a key can be held. One that can't would go back to tapping, and take the
 * other computers along.
 */
const STAYS_HERE: readonly string[] = [
	"isSignedIn",
	"cloudBackupEnabled",
	"gcalAccounts",
	"dictationTargetNoteId",
	"dictationTargetPinned",
	"noteFilesEnabled",
	"noteFilesPath",
	"selectedMicDeviceId",
	"activationMode",
	"localTranscriptionProvider",
	"whisperModel",
	"parakeetModel",
];

interface Choice {
	whoIn: (texts: SettingTexts) => SpeechHearer | TextReader;
	names: readonly string[];
}
const WHO_READS: Choice = {
	whoIn: (texts) =>
		whoReads(textChoiceOf({ textAgentMode: "local", ...texts } as Partial<TextSettings> as TextSettings)),
	names: [
		"textAgentMode",
		"textAgentProvider",
		"textAgentModel",
		"textAgentCloudMode",
		"textAgentCloudBaseUrl",
		"textAgentRemoteUrl",
		"cleanupProvider",
		"cleanupModel",
	],
};
/** Settings that say together who hears the user, and who reads their text: taken over together, or not at all. */
const CHOICES: readonly Choice[] = [
	{
		whoIn: ({ useLocalWhisper, ...texts }) =>
			whoHears({ ...KEPT_SETTINGS, ...texts, useLocalWhisper: useLocalWhisper !== "false" }),
		names: [
			"useLocalWhisper",
			"localTranscriptionProvider",
			"whisperModel",
			"parakeetModel",
			"transcriptionMode",
			"cloudTranscriptionProvider",
			"cloudTranscriptionModel",
			"cloudTranscriptionBaseUrl",
			"cloudTranscriptionMode",
			"remoteTranscriptionUrl",
		],
	},
	WHO_READS,
];
/** Whether dictations are tidied up. Where nobody could do that, they would open the set-up. */
const TIDIES_UP = "useCleanupModel";

const RETENTION = "audioRetentionDays";

/** Whether a setting means nothing without the others that were chosen with it. */
export const isChosenTogether = (name: string): boolean => CHOICES.some(({ names }) => names.includes(name));

const textOf = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/** By its id or, as a word, by itself. */
const keyOf = (entry: unknown): unknown => (entry instanceof Object && "id" in entry ? entry.id : entry);
const readList = (text = "[]"): Map<unknown, unknown> | null => {
	try {
		const list: unknown = JSON.parse(text);
		return Array.isArray(list) ? new Map(list.map((entry) => [keyOf(entry), entry])) : null;
	} catch {
		return null; // a plain text
	}
};

/** The account's list with what was added, changed and removed here. Undefined for anything else. */
function mergeLists(remote: unknown, localText?: string, agreedText?: string): string | undefined {
	const local = readList(localText);
	const agreed = readList(agreedText);
	if (!Array.isArray(remote) || !local || !agreed) return undefined;
	const isSame = (key: unknown) => JSON.stringify(local.get(key)) === JSON.stringify(agreed.get(key));
	const theirs = remote.filter((entry) => isSame(keyOf(entry)) || local.has(keyOf(entry)));
	const known = new Set(theirs.map(keyOf));
	const added = [...local].filter(([key]) => !known.has(key) && !isSame(key)).map(([, entry]) => entry);
	return JSON.stringify([
		...added,
		...theirs.map((entry) => (isSame(keyOf(entry)) ? entry : local.get(keyOf(entry)))),
	]);
}

interface MergeInput {
	/** What the account holds. */
	remote: Record<string, unknown>;
	local: SettingTexts;
	/** What the account and this computer last agreed on. */
	agreed: SettingTexts;
	/** What was left to other computers the last time. */
	left?: Record<string, unknown>;
	/** Whether somebody could hear or read on this computer: their key, model or server is here. */
	canWork(who: SpeechHearer | TextReader): boolean;
	/** Whether there is such a setting, and it may lie in the storage. */
	isSetting(name: string): boolean;
	/** A shorter one would delete recordings here, without a question. */
	keepsRetention?: boolean;
}
interface Merged {
	taken: SettingTexts;
	agreed: SettingTexts;
	/** Of the account's settings those that hold elsewhere only: whoever writes the account leaves them as they are. */
	elsewhere: readonly string[];
}
/**
 * What this computer takes over, and what is agreed on from now on. A setting that was changed here since the last
 * agreement keeps its value until the account has got it; of lists, as the dictionary, nobody's entries are lost. Whoever is heard or
 * read on this computer alone, or by a server of their own, stays so, whatever was chosen elsewhere, and other computers
 * needn't know with which model.
 * Nor is anybody taken over who can't work here, or couldn't when the account named them: a key that is typed later for
 * something else doesn't bring them in. An account that says "this computer" means another one, and moves nobody away from a
 * service that works.
 */
export function mergeSettings(input: MergeInput): Merged {
	const { remote, local, agreed, left = {}, isSetting, canWork, keepsRetention } = input;
	const isChanged = (name: string) => local[name] !== agreed[name];
	const values = Object.entries(remote).filter(([, value]) => value !== null && value !== undefined);
	const foreign = values.filter(([name]) => !STAYS_HERE.includes(name));
	const over = (entries: typeof values): SettingTexts => ({
		...local,
		...Object.fromEntries(entries.map(([name, value]) => [name, textOf(value)])),
	});
	const theirs = over(foreign);
	const isOwn = ({ whoIn }: Choice, texts = local) => {
		const { provider, address } = whoIn(texts);
		return provider === "local" || address !== "";
	};
	const chosenHere = CHOICES.filter(
		(one) => one.names.some(isChanged) && !(isOwn(one) && isOwn(one, agreed)),
	);
	const wasLeft = ({ whoIn }: Choice) => {
		const [now, before, here] = [theirs, over(Object.entries(left)), local].map(
			(texts) => whoIn(texts).provider,
		);
		return now === before && now !== here;
	};
	const isWelcome = ({ whoIn }: Choice) => {
		const [who, before] = [whoIn(theirs), whoIn(local)];
		return canWork(who) && !(who.provider === "local" && canWork(before));
	};
	const elsewhere = CHOICES.filter(
		(one) => !chosenHere.includes(one) && (isOwn(one) || !isWelcome(one) || wasLeft(one)),
	);
	const isIn = (choices: readonly Choice[], name: string) =>
		choices.some(({ names }) => names.includes(name));
	const reader = WHO_READS.whoIn([...chosenHere, ...elsewhere].includes(WHO_READS) ? local : theirs);
	const isIdle = !canWork(reader) && reader.address === "";
	const staysOff = isIdle && theirs[TIDIES_UP] === "true" && !isChanged(TIDIES_UP);
	const staysLonger = keepsRetention === true && !isChanged(RETENTION);
	const isLeft = (name: string) =>
		isIn(elsewhere, name) || (name === TIDIES_UP && staysOff) || (name === RETENTION && staysLonger);
	const taken: SettingTexts = {};
	const next = { ...agreed };
	for (const [name, value] of foreign) {
		if (!isSetting(name) || isLeft(name)) continue;
		const text = textOf(value);
		const isChangedHere = isChanged(name) || isIn(chosenHere, name);
		const merged = isChangedHere ? mergeLists(value, local[name], agreed[name]) : text;
		if (merged !== undefined && merged !== local[name]) taken[name] = merged;
		next[name] = text;
	}
	return { taken, agreed: next, elsewhere: values.flatMap(([name]) => (isLeft(name) ? name : [])) };
}

export const hasUnsentSettings = (
	names: readonly string[],
	local: SettingTexts,
	agreed: SettingTexts,
): boolean => names.some((name) => local[name] !== agreed[name]);
