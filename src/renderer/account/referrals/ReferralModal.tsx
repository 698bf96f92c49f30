/*
 * Shows the referral program in a dialog, with one tab to invite and one for the history. The
 * panel inside takes everything from useReferrals and shows a skeleton, an error with a retry
 * button or the tabs, depending on the state of the stats. The invitations load separately, so the
 * tabs can appear before they are there. The hook's invite function is passed down to the form,
 * and a sent invitation comes back through the refreshed list.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { FrameDialog } from "#renderer/ui/Dialog.tsx";
import { ErrorState } from "#renderer/ui/Places.tsx";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import { Tabs } from "#renderer/ui/Tabs.tsx";
import { ReferralHistory } from "./ReferralHistory.tsx";
import { ReferralInvitation } from "./ReferralInvitation.tsx";
import { useReferrals } from "./useReferrals.ts";

interface ReferralModalProps {
	open: boolean;
	onOpenChange: (isOpen: boolean) => void;
}
export function ReferralModal({ open, onOpenChange }: ReferralModalProps) {
	const { t } = useTranslation();
	const close = () => onOpenChange(false);
	return (
		<FrameDialog
			isOpen={open}
			onClose={close}
			title={t("referral.modalTitle")}
			className="grid max-h-[calc(100dvh-2rem)] w-md grid-rows-[minmax(0,1fr)] rounded-xl bg-raised shadow-lg"
		>
			<ReferralPanel />
			<BareIconButton className="absolute end-3 top-3" icon={X} label={t("common.close")} onClick={close} />
		</FrameDialog>
	);
}

function ReferralPanel() {
	const { t } = useTranslation();
	const { stats, invites, retry, invite } = useReferrals();
	const [tab, setTab] = useState<"refer" | "history">("refer");
	// Becomes true with the first change of tab, so the card doesn't play by itself again when the
	// user returns to the invitation.
	const [isSeen, setIsSeen] = useState(false);
	if (stats.state === "loading")
		return (
			<div className="min-h-80 p-5">
				<Skeleton rows={6} />
			</div>
		);
	// Failed and none remain here, and both can be retried; none is an answer without a referral
	// code. After this return TypeScript knows that stats.stats exists.
	if (stats.state !== "loaded") {
		const reason = stats.state === "failed" ? "unableToLoadStats" : "unableToLoad";
		return (
			<ErrorState
				title={t(`referral.errors.${reason}`)}
				action={<Button onClick={retry}>{t("referral.tryAgain")}</Button>}
			/>
		);
	}
	// Three invitations add " (3)" to the label of the tab. With none, or while they are still
	// loading, the label stays bare.
	const sent = invites.length > 0 ? ` (${invites.length})` : "";
	return (
		<div className="scroll grid content-start gap-4 p-5">
			<header className="grid gap-1 pe-8">
				<h2 className="text-lg font-semibold">{t("referral.title")}</h2>
				<p className="text-muted">{t("referral.subtitle")}</p>
			</header>
			<Tabs
				label={t("referral.title")}
				value={tab}
				onChange={(next) => {
					setTab(next);
					setIsSeen(true);
				}}
				tabs={[
					{
						value: "refer",
						label: t("referral.tabs.refer"),
						content: <ReferralInvitation stats={stats.stats} onInvite={invite} isSeen={isSeen} />,
					},
					{
						value: "history",
						label: t("referral.tabs.pastInvites") + sent,
						content: <ReferralHistory stats={stats.stats} invites={invites} />,
					},
				]}
			/>
		</div>
	);
}
