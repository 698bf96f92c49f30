import type { AppBridge } from "#bridge/appBridge.ts";

/** The user's own prompts are in no backup. */
const isKept = (key: string): boolean => key.startsWith("customPrompt.");

/** Ends the session and takes this window's settings with it; notes, recordings and keys stay where they are. */
export async function signOut(
	main: Pick<AppBridge, "authClearSession">,
	storage: Storage = localStorage,
): Promise<void> {
	const ended = await main.authClearSession();
	if (!ended?.success) throw new Error(ended?.error ?? "There is no way to sign out");
	for (const key of Object.keys(storage)) if (!isKept(key)) storage.removeItem(key);
	storage.setItem("onboardingCurrentStep", "0");
}
