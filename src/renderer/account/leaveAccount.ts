import { signOutAccount } from "./authProvider.ts";
import { BACKUP_ENTRIES, settingsSyncService } from "./settingsSyncService.ts";

/** An entry of the storage that all windows share: whoever sees it change starts anew. */
const LEFT_AT = "accountLeftAt";
/** The user's own prompts are in no backup. */
const isKept = (key: string): boolean => key.startsWith("customPrompt.");

/**
 * The one way out. What the account holds leaves this computer with its owner; what it doesn't hold stays. Notes,
 * recordings and keys stay in any case.
 */
export async function leaveAccount(storage: Storage = localStorage): Promise<void> {
	const backup = await settingsSyncService.pushWaiting();
	await signOutAccount();
	const gone = backup.success ? Object.keys(storage).filter((key) => !isKept(key)) : BACKUP_ENTRIES;
	for (const key of gone) storage.removeItem(key);
	if (backup.success) storage.setItem("onboardingCurrentStep", "0");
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
