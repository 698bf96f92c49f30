import type { CloudModelRow } from "./catalogues.ts";

/** The account's cloud service: what it answers is passed on with the names that it uses. */

export interface ReferralItem {
	id: string;
	email: string;
	name: string | null;
	status: "pending" | "completed" | "rewarded";
	created_at: string;
	/** Words that the friend has dictated so far. */
	words_used: number;
}
export interface ReferralStats {
	referralCode: string;
	referralLink: string;
	totalReferrals: number;
	completedReferrals: number;
	pendingReferrals: number;
	referrals: ReferralItem[];
}
export interface ReferralInvite {
	id: string;
	recipientEmail: string;
	status: "sent" | "failed" | "opened" | "converted";
	sentAt: string;
	openedAt?: string;
	convertedAt?: string;
}

export interface CloudApiRequest {
	/** GET when absent. */
	method?: string;
	/** Starts with "/". */
	path: string;
	body?: unknown;
}

export type CloudHealth =
	| { ok: boolean; status: number }
	| { ok: true; status: "ok"; usingLocalSupabase: true }
	| { ok: false; code: string; messageKey: string };

/** A model that the cloud offers for one role; an empty `model_id` stands for every model of the provider. */
export interface CloudScopeModel extends Omit<CloudModelRow, "id"> {
	model_id: string;
}
