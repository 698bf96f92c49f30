import type { ParseKeys } from "i18next";
import { completeOnboarding } from "#renderer/account/onboardingState.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getChosenAgentName, setAgentName } from "#renderer/dictation/agentName.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { whoHears } from "#utils/speech/whoHears.ts";

const scope = "onboarding";

/** What keeps the user here: their hotkey can't be had, or the cloud that they chose doesn't answer. */
type Obstacle = { kind: "hotkey"; message: string | undefined } | { kind: "cloud"; cause: ParseKeys };

/** Puts what was chosen in force. Whoever has used the application before keeps what they had. */
export async function finishOnboarding(hotkey: HotkeyString, isSignedIn: boolean): Promise<Obstacle | null> {
	const registered = await bridge.updateHotkey(hotkey).catch((error: unknown) => {
		logger.error("Failed to register onboarding hotkey", { error: errorMessage(error) }, scope);
		return { success: false, message: undefined };
	});
	if (!registered.success) return { kind: "hotkey", message: registered.message };

	const settings = getSettings();
	settings.setDictationKey(hotkey);
	if (getChosenAgentName() === null) setAgentName("");
	completeOnboarding();
	if (isSignedIn && localStorage.getItem("cloudBackupEnabled") === null) settings.setCloudBackupEnabled(true);
	await bridge
		.markBundleMigrated()
		.catch((error: unknown) => logger.warn("Marking the migration", error, scope));
	// Else it would be the account's cloud, as soon as somebody signs in.
	if (whoHears({ ...settings, isSignedIn }).route === "ownKey") settings.setCloudTranscriptionMode("byok");
	await bridge
		.saveAllKeysToEnv()
		.catch((error: unknown) =>
			logger.error("Failed to persist API keys", { error: errorMessage(error) }, scope),
		);
	return findCloudProblem();
}

/** Any answer counts, whatever it says. */
async function findCloudProblem(): Promise<Obstacle | null> {
	if (whoHears({ ...getSettings(), isSignedIn: true }).route !== "account") return null;
	const health = await bridge.cloudHealthCheck().catch((error: unknown) => {
		logger.error("Cloud health check threw", { error: errorMessage(error) }, scope);
		return { ok: false, messageKey: "streaming.errors.cloudUnreachable.generic" };
	});
	return "messageKey" in health ? { kind: "cloud", cause: health.messageKey as ParseKeys } : null;
}
