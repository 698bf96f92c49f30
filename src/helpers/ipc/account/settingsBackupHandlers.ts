/*
 * Pushes the user's settings to the hosted database and pulls them back. Both directions first
 * find the owner from a token and stop early when there is none; after that, attempt turns thrown
 * errors into failure objects.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { pullUserSettings, pushUserSettings } from "#helpers/account/hostedDb.ts";
import type { TokenStore } from "#helpers/app/configuration/tokenStore.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { attempt } from "#utils/lib/attempt.ts";

export interface SettingsBackupNeeds {
	tokenStore: Pick<TokenStore, "get" | "getUserId">;
}
const scope = "settingsSync";
const CHANGED_ELSEWHERE = {
	success: false,
	error: "Another computer has written since",
	code: "CHANGED_ELSEWHERE",
} as const;

/** The settings that follow the user's account: one row of the hosted database. */
export const settingsBackupHandlers = ({ tokenStore }: SettingsBackupNeeds) => {
	// A token given by the caller wins over the stored one. The user id is taken from that same
	// token, so the two belong together; no token or no id gives null.
	const findOwner = (tokenOverride?: string) => {
		const token = tokenOverride || tokenStore.get();
		const userId = token && tokenStore.getUserId(token);
		return userId ? { userId, token } : null;
	};
	return {
		syncPushSettings: async (settings, tokenOverride, seenAt?: string) => {
			const owner = findOwner(tokenOverride);
			if (!owner) return { success: false, error: "Not authenticated" };
			return attempt(debugLogger, { failure: "Settings sync push failed", scope }, async () => {
				const updatedAt = await pushUserSettings(owner.userId, settings, owner.token, seenAt);
				// An empty answer from the push is no exception but a conflict, told apart by its
				// code.
				return updatedAt ? { success: true as const, updatedAt } : CHANGED_ELSEWHERE;
			});
		},
		syncPullSettings: async (tokenOverride) => {
			const owner = findOwner(tokenOverride);
			if (!owner) return { settings: null };
			const found = await attempt(debugLogger, { failure: "Settings sync pull failed", scope }, async () =>
				pullUserSettings(owner.userId, owner.token),
			);
			// A failure from attempt is recognised by its success key, so what pullUserSettings
			// returns must not carry one. A null result becomes { settings: null } below.
			if (found && "success" in found) return { settings: null, error: found.error };
			return found ?? { settings: null };
		},
	} satisfies Partial<HandlersOf<typeof cloud>>;
};
