/*
 * Asks the cloud for referral figures and invites, and sends new invites. Each member runs its
 * request inside orNothing, which swaps a failure for an empty answer when no cloud is set up, and
 * otherwise logs and rethrows it. Callers must therefore expect a rejected promise here, not a
 * failure object.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { getApiUrl } from "#helpers/account/cloudAddresses.ts";
import { type CloudAccess, sendToCloud } from "#helpers/account/cloudRequest.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ReferralInvite, ReferralStats } from "#types/account.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/**
 * This one object is handed out on each such answer, so whoever receives it must not change it.
 */
const NO_STATS: ReferralStats = {
	referralCode: "",
	referralLink: "",
	totalReferrals: 0,
	completedReferrals: 0,
	pendingReferrals: 0,
	referrals: [],
};

/** What is asked without a cloud answers that there is nothing, which is no error. */
async function orNothing<T>(failure: string, nothing: T, ask: () => Promise<T>): Promise<T> {
	try {
		// The await is needed: without it a rejected promise would leave the function past the
		// catch below.
		return await ask();
	} catch (error) {
		// The second test goes by the wording of the message, so an error that says "not
		// configured" must keep those words.
		if (!getApiUrl() || errorMessage(error).includes("not configured")) return nothing;
		debugLogger.error(failure, errorMessage(error), "referral");
		throw error;
	}
}

export function referralHandlers({ tokenStore }: CloudAccess) {
	// Throws on any status that is not ok; 401 and 503 get their own sentences, and 500 gives
	// "Failed to fetch referral stats: 500".
	const read = async <T>(path: string, failure: string): Promise<T> => {
		const response = await sendToCloud(path, {}, { tokenStore });
		if (response.ok) return (await response.json()) as T;
		if (response.status === 401) throw new Error("Unauthorized - please sign in");
		if (response.status === 503) throw new Error("Service temporarily unavailable");
		throw new Error(`${failure}: ${response.status}`);
	};

	return {
		getReferralStats: () =>
			orNothing("Error fetching referral stats:", NO_STATS, () =>
				read("/api/referrals/stats", "Failed to fetch referral stats"),
			),

		getReferralInvites: () =>
			orNothing<{ invites: ReferralInvite[] }>("Error fetching referral invites:", { invites: [] }, () =>
				read("/api/referrals/invites", "Failed to fetch referral invites"),
			),

		sendReferralInvite: (email) => {
			const disabled = { success: false, error: "Referral invites are disabled in this setup." };
			return orNothing("Error sending referral invite:", disabled, async () => {
				const question = { method: "POST", body: { email } };
				const response = await sendToCloud("/api/referrals/invite", question, { tokenStore });
				const answer = (await response.json().catch(() => null)) as { error?: unknown } | null;
				if (response.ok && answer) return answer as { success: boolean };
				// An error that is no string gives false and an empty one gives "", so both fall
				// through to the message with the status.
				const said = typeof answer?.error === "string" && answer.error;
				throw new Error(said || `Failed to send invite: ${response.status}`);
			});
		},
	} satisfies Partial<HandlersOf<typeof cloud>>;
}
