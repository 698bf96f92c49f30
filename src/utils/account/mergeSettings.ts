/** Settings by name, as the windows' shared storage holds them. */
export type SettingTexts = Record<string, string>;

/** What says how things stand on one computer: its sign-ins, folders, microphones and the numbers of its notes. */
const STAYS_HERE: readonly string[] = [
	"isSignedIn",
	"cloudBackupEnabled",
	"gcalAccounts",
	"dictationTargetNoteId",
	"dictationTargetPinned",
	"noteFilesPath",
	"selectedMicDeviceId",
];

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
/**
 * What this computer takes over, and what is agreed on from now on. A setting that was changed here since the last
 * agreement keeps its value until the account has got it; of lists, as the dictionary, nobody's entries are lost.
 */
export function mergeSettings({ remote, local, agreed, isSetting }: MergeInput): {
	taken: SettingTexts;
	agreed: SettingTexts;
} {
	const taken: SettingTexts = {};
	const next = { ...agreed };
	for (const [name, value] of Object.entries(remote)) {
		if (value === null || value === undefined || !isSetting(name) || STAYS_HERE.includes(name)) continue;
		const text = textOf(value);
		const isChangedHere = local[name] !== agreed[name];
		const merged = isChangedHere ? mergeLists(value, local[name], agreed[name]) : text;
		if (merged !== undefined && merged !== local[name]) taken[name] = merged;
		next[name] = text;
	}
	return { taken, agreed: next };
}

export const hasUnsentSettings = (
	names: readonly string[],
	local: SettingTexts,
	agreed: SettingTexts,
): boolean => names.some((name) => local[name] !== agreed[name]);
