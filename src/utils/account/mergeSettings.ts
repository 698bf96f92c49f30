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
	"noteFilesPath",
	"selectedMicDeviceId",
	"activationMode",
	"localTranscriptionProvider",
	"whisperModel",
	"parakeetModel",
];

/** Settings that say together who hears the user, and who reads their text: taken over together, or not at all. */
const CHOICES: { isLocal: (texts: SettingTexts) => boolean; names: readonly string[] }[] = [
	{
		isLocal: ({ useLocalWhisper = "true", transcriptionMode }) =>
			useLocalWhisper === "true" || transcriptionMode === "local",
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
		],
	},
	{
		isLocal: ({ textAgentMode = "local" }) => textAgentMode === "local",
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
	},
];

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
	/** Whether there is such a setting, and it may lie in the storage. */
	isSetting(name: string): boolean;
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
 * read on this computer alone stays so, whatever was chosen elsewhere.
 */
export function mergeSettings({ remote, local, agreed, isSetting }: MergeInput): Merged {
	const isChanged = (name: string) => local[name] !== agreed[name];
	const values = Object.entries(remote).filter(([, value]) => value !== null && value !== undefined);
	const theirs = { ...local, ...Object.fromEntries(values.map(([name, value]) => [name, textOf(value)])) };
	const chosenHere = CHOICES.filter(({ names }) => names.some(isChanged));
	const elsewhere = CHOICES.filter(
		(one) => !chosenHere.includes(one) && one.isLocal(local) && !one.isLocal(theirs),
	);
	const isIn = (choices: typeof CHOICES, name: string) => choices.some(({ names }) => names.includes(name));
	const taken: SettingTexts = {};
	const next = { ...agreed };
	for (const [name, value] of values) {
		if (!isSetting(name) || STAYS_HERE.includes(name) || isIn(elsewhere, name)) continue;
		const text = textOf(value);
		const isChangedHere = isChanged(name) || isIn(chosenHere, name);
		const merged = isChangedHere ? mergeLists(value, local[name], agreed[name]) : text;
		if (merged !== undefined && merged !== local[name]) taken[name] = merged;
		next[name] = text;
	}
	return { taken, agreed: next, elsewhere: elsewhere.flatMap(({ names }) => names) };
}

export const hasUnsentSettings = (
	names: readonly string[],
	local: SettingTexts,
	agreed: SettingTexts,
): boolean => names.some((name) => local[name] !== agreed[name]);
