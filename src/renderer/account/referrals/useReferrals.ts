/*
 * Loads the referral stats and the sent invitations side by side and keeps them for the component
 * that uses the hook. The readers catch their own failures and log them, so their promises don't
 * reject. A failure of the stats becomes a state to show, while one of the invitations leaves the
 * list as it is.
 */
import { useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ReferralInvite, ReferralStats } from "#types/account.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type Stats =
	{ state: "loading" } | { state: "failed" } | { state: "none" } | { state: "loaded"; stats: ReferralStats };

const log = (failure: string, error: unknown) => logger.error(failure, errorMessage(error), "referral");

async function readStats(): Promise<Stats> {
	try {
		const stats = await bridge.getReferralStats();
		// Without a code there is nothing to share, so the answer counts as none and not as
		// loaded.
		return stats.referralCode ? { state: "loaded", stats } : { state: "none" };
	} catch (error) {
		log("Failed to fetch referral stats", error);
		return { state: "failed" };
	}
}

/** Null leaves those that are shown. */
async function readInvites(): Promise<ReferralInvite[] | null> {
	try {
		// A missing list means no invitations and empties what is shown, unlike the null of a
		// failure. The callers test for truth, which an empty array passes.
		return (await bridge.getReferralInvites()).invites ?? [];
	} catch (error) {
		log("Failed to fetch referral invites", error);
		return null;
	}
}

/** What became of the user's invitations, as the account's cloud knows it. */
export function useReferrals() {
	const [stats, setStats] = useState<Stats>({ state: "loading" });
	const [invites, setInvites] = useState<ReferralInvite[]>([]);
	useEffect(() => {
		void readStats().then(setStats);
		void readInvites().then((found) => found && setInvites(found));
	}, []);

	const retry = () => {
		setStats({ state: "loading" });
		void readStats().then(setStats);
	};
	/** Answers whether the invitation is on its way. */
	const invite = async (email: string): Promise<boolean> => {
		try {
			const answer = await bridge.sendReferralInvite(email);
			// A refusal takes the same way as a failed call: it is logged and answered with false.
			if (!answer.success) throw new Error(answer.error ?? "refused");
			// Not awaited: the form learns of its success at once, and the list follows when it
			// has been read.
			void readInvites().then((found) => found && setInvites(found));
			return true;
		} catch (error) {
			log("Failed to send invite", error);
			return false;
		}
	};
	return { stats, invites, retry, invite };
}
