import { useAccountState } from "./accountState.ts";
import { signOutAccount } from "./authProvider.ts";
import { isLeftBehind, putAside } from "./settingsOwner.ts";
import { settingsSyncService } from "./settingsSyncService.ts";
import { startWindowsAnew } from "./startWindowsAnew.ts";

/**
 * What stays whoever comes next: prompts, the agent's name, which servers the keys are for
 * that stay here, and that the storage is whole.
 */
const isKept = (key: string): boolean =>
	isLeftBehind(key) || /^(?:agentName$|isWholeStorage$|customPrompt\.|\w+KeyTypedFor$)/.test(key);

/** The one way out. The settings leave with their owner; notes, recordings and keys stay. */
export async function leaveAccount(): Promise<void> {
	const owner = useAccountState.getState().user?.id;
	await settingsSyncService.pushWaiting();
	await signOutAccount();
	if (owner) {
		await putAside(owner);
		for (const key of Object.keys(localStorage)) if (!isKept(key)) localStorage.removeItem(key);
		localStorage.setItem("onboardingCurrentStep", "0");
	}
	startWindowsAnew();
}
