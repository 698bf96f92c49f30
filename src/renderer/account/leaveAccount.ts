import { signOutAccount } from "./authProvider.ts";
import { BACKUP_ENTRIES, settingsSyncService } from "./settingsSyncService.ts";

/** An entry of the storage that all windows share: whoever sees it change starts anew. */
const LEFT_AT = "accountLeftAt";
/**
 * What no backup has: the user's own prompts, their agent's name, words that a note hasn't got yet, and which servers the
 * keys are for that stay here.
 */
const isKept = (key: string): boolean =>
	/^(?:agentName$|customPrompt\.|unsavedNote\.|\w+KeyTypedFor$)/.test(key);

/**
 * The one way out. The settings leave this computer with their owner, once the account has them. Notes, recordings and
 * keys stay in any case.
 */
export async function leaveAccount(): Promise<void> {
	const backup = await settingsSyncService.pushWaiting();
	await signOutAccount();
	const gone = backup.success ? Object.keys(localStorage).filter((key) => !isKept(key)) : BACKUP_ENTRIES;
	for (const key of gone) localStorage.removeItem(key);
	if (backup.success) localStorage.setItem("onboardingCurrentStep", "0");
	startWindowsAnew();
}

/** They still know the old settings, and would write them back. */
export function startWindowsAnew(): void {
	localStorage.setItem(LEFT_AT, String(Date.now()));
	location.reload();
}
export function followLeaving(): void {
	addEventListener("storage", ({ key, newValue }) => {
		if (key === LEFT_AT && newValue) location.reload();
	});
}
