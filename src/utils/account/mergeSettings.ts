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
 * agreement keeps its value until the account has got it.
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
		if (local[name] === agreed[name] && local[name] !== text) taken[name] = text;
		next[name] = text;
	}
	return { taken, agreed: next };
}

export const hasUnsentSettings = (
	names: readonly string[],
	local: SettingTexts,
	agreed: SettingTexts,
): boolean => names.some((name) => local[name] !== agreed[name]);
