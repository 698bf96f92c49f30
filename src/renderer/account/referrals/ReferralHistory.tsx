/*
 * Lists what has come of a user's referrals: two totals, the friends who joined with their
 * progress in words, and the invitations sent by email. Everything comes in through props, and
 * nothing is fetched or kept here. Each list appears when it has entries, and a placeholder stands
 * in when both are empty. The totals are taken from the stats as they are, not counted from the
 * lists.
 */
import { Check, Users } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge, Progress } from "#renderer/ui/Marks.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import type { ReferralInvite, ReferralItem, ReferralStats } from "#types/account.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";
import { Gauge } from "./Gauge.tsx";

const WORD_GOAL = 2000;
/**
 * The keys double as the list of known statuses and as the ends of translation keys, so a new
 * status needs a tone here and a text under referral.status.
 */
const tones = { converted: "success", opened: "primary", failed: "danger", sent: "outline" } as const;

interface ReferralHistoryProps {
	stats: ReferralStats;
	invites: readonly ReferralInvite[];
}
export function ReferralHistory({ stats, invites }: ReferralHistoryProps) {
	const { t } = useTranslation();
	const { referrals: friends } = stats;
	// The two gauges stay in either case; this decides about the placeholder beneath them.
	const isEmpty = friends.length === 0 && invites.length === 0;
	return (
		<div className="grid gap-4">
			<div className="grid grid-cols-2 gap-3">
				<Gauge label={t("referral.stats.referred")} value={stats.totalReferrals} delayMs={0} />
				<Gauge label={t("referral.stats.converted")} value={stats.completedReferrals} delayMs={150} />
			</div>
			{friends.length > 0 && (
				<section className="grid gap-3">
					<h3 className="font-semibold">{t("referral.friends.title")}</h3>
					{friends.map((friend) => (
						<Friend key={friend.id} friend={friend} />
					))}
				</section>
			)}
			{invites.length > 0 && (
				<section className="grid gap-2">
					<h3 className="font-semibold">{t("referral.friends.sentInvites")}</h3>
					{invites.map((invite) => (
						<Invite key={invite.id} invite={invite} />
					))}
				</section>
			)}
			{isEmpty && (
				<EmptyState
					icon={Users}
					title={t("referral.empty.title")}
					description={t("referral.empty.description")}
				/>
			)}
		</div>
	);
}

function Friend({ friend }: { friend: ReferralItem }) {
	const { t, i18n } = useTranslation();
	// Capped so that the bar and the text end at the goal: 2600 words show as 2000 of 2000 and 100
	// percent, 500 as 25 percent.
	const words = Math.min(friend.words_used, WORD_GOAL);
	// With || an empty name also falls back to the email, which ?? would not do.
	const name = friend.name || friend.email;
	const count = new Intl.NumberFormat(i18n.language);
	return (
		<div className="grid gap-1">
			<div className="flex items-center gap-2">
				<span className="grow truncate">{name}</span>
				<span className="num flex items-center gap-1 text-sm text-muted">
					{friend.status === "rewarded" ? (
						<>
							<Icon of={Check} size="sm" />
							{t("referral.friends.completed")}
						</>
					) : (
						`${count.format(words)} / ${count.format(WORD_GOAL)}`
					)}
				</span>
			</div>
			<Progress label={name} percent={(words / WORD_GOAL) * 100} />
		</div>
	);
}

function Invite({ invite }: { invite: ReferralInvite }) {
	const { t, i18n } = useTranslation();
	// A status without a tone is shown as sent; otherwise the badge would have no tone and the
	// text no translation. Object.hasOwn also turns down inherited names such as toString, which
	// the in operator would accept.
	const status = Object.hasOwn(tones, invite.status) ? invite.status : "sent";
	return (
		<div className="flex items-center gap-2">
			<span className="grow truncate">{invite.recipientEmail}</span>
			<span className="text-sm text-muted">{formatSentDate(invite.sentAt, i18n.language)}</span>
			<Badge tone={tones[status]}>{t(`referral.status.${status}`)}</Badge>
		</div>
	);
}

function formatSentDate(time: string, language: string): string {
	const date = parseStoreTime(time);
	// An unreadable time leaves the place empty; toLocaleDateString would print "Invalid Date".
	if (Number.isNaN(date.getTime())) return "";
	const isThisYear = date.getFullYear() === new Date().getFullYear();
	// Undefined leaves the year out. In English a date of this year reads like "Mar 5", an older
	// one like "Mar 5, 2020". Both years are taken in local time.
	const year = isThisYear ? undefined : "numeric";
	return date.toLocaleDateString(language, { month: "short", day: "numeric", year });
}
