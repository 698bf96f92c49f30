/*
 * Offers the ways to invite somebody: the playable card with the code, three steps that explain
 * the reward, a link to copy and a form that sends an email. The link goes to the clipboard
 * through the bridge, while the address goes to the onInvite of the parent, which answers with
 * true or false. Both report their outcome in a toast. The form keeps its own text and its sending
 * state, so the parent learns of an address when it is sent and not while it is typed.
 */
import { Check, Copy, Gift, Link, type LucideIcon, Send, UserPlus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Input } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import type { ReferralStats } from "#types/account.ts";
import { settle } from "#utils/lib/settle.ts";
import { AudioSignatureCard } from "./AudioSignatureCard.tsx";

const COPIED_MS = 2000;
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

interface ReferralInvitationProps {
	stats: ReferralStats;
	onInvite: (email: string) => Promise<boolean>;
	/** The user has seen this page before. */
	isSeen: boolean;
}
export function ReferralInvitation({ stats, onInvite, isSeen }: ReferralInvitationProps) {
	const { t } = useTranslation();
	const text = "referral.howItWorks";
	return (
		<div className="grid gap-4">
			<AudioSignatureCard key={stats.referralCode} code={stats.referralCode} playsByItself={!isSeen} />
			<ul className="grid gap-2">
				<Step icon={Link}>{t(`${text}.shareLink`)}</Step>
				<Step icon={UserPlus}>
					{t(`${text}.theySignUp`)}
					<b>{t(`${text}.friendReward`)}</b>
				</Step>
				<Step icon={Gift}>
					{t(`${text}.youGet`)}
					<b>{t(`${text}.yourReward`)}</b>
					{t(`${text}.whenTheyDictate`)}
				</Step>
			</ul>
			<InviteLink link={stats.referralLink} />
			<SendInvite onInvite={onInvite} />
		</div>
	);
}

const Step = ({ icon, children }: { icon: LucideIcon; children: ReactNode }) => (
	<li className="flex gap-2">
		<Icon of={icon} />
		<span>{children}</span>
	</li>
);

function InviteLink({ link }: { link: string }) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const [isCopied, setIsCopied] = useMomentary(false, COPIED_MS);
	const copy = async () => {
		const answer = await settle(bridge.writeClipboard(link));
		// Also set after a failure, so that the tick of an earlier copy doesn't stand beside an
		// error.
		setIsCopied(answer.success);
		if (!answer.success) logger.error("Failed to copy link", answer, "referral");
		// The first word picks the pair of translation keys, such as copiedTitle and
		// copiedDescription; as const keeps the literal types that the toast's variant needs.
		const [result, variant] = answer.success
			? (["copied", "success"] as const)
			: (["copyFailed", "destructive"] as const);
		// A success passes the same 2000 ms that useMomentary was given for the tick. A failure
		// leaves the duration out altogether, so the toast's own default holds.
		toast({
			title: t(`referral.toasts.${result}Title`),
			description: t(`referral.toasts.${result}Description`),
			variant,
			...(answer.success && { duration: COPIED_MS }),
		});
	};
	return (
		<section className="grid gap-1.5">
			<h3 className="font-semibold">{t("referral.inviteLink.title")}</h3>
			<div className="flex gap-2">
				<Input
					readOnly
					className="font-mono"
					aria-label={t("referral.inviteLink.title")}
					value={link}
					onFocus={(event) => event.target.select()}
				/>
				<Button icon={isCopied ? Check : Copy} onClick={() => void copy()}>
					{t(`referral.inviteLink.${isCopied ? "copied" : "copy"}`)}
				</Button>
			</div>
		</section>
	);
}

function SendInvite({ onInvite }: Pick<ReferralInvitationProps, "onInvite">) {
	const { t } = useTranslation();
	const { toast } = useToast();
	const [email, setEmail] = useState("");
	const [isSending, setIsSending] = useState(false);
	const send = async () => {
		const address = email.trim();
		// Blank input, or a second submit while the first is under way, ends here without a toast.
		if (!address || isSending) return;
		// The email comes from the render in which send began, so the toast can still name it
		// after the field has been cleared.
		const tell = (what: "invalidEmail" | "inviteSent" | "sendFailed") =>
			toast({
				title: t(`referral.toasts.${what}Title`),
				description: t(`referral.toasts.${what}Description`, { email }),
				variant: what === "inviteSent" ? "success" : "destructive",
			});
		// Comes before the sending state is set, so a mistyped address can be corrected at once.
		if (!EMAIL.test(address)) return tell("invalidEmail");
		setIsSending(true);
		// onInvite has to answer false rather than reject: the line after it is what makes the
		// field usable again.
		const isSent = await onInvite(address);
		setIsSending(false);
		// After a failure the address stays in the field for another try.
		if (isSent) setEmail("");
		tell(isSent ? "inviteSent" : "sendFailed");
	};
	return (
		<form
			noValidate
			className="grid gap-1.5"
			onSubmit={(event) => {
				// Without this the browser would submit the form itself and load the page anew.
				// Its own email check is off through noValidate, so send does the checking.
				event.preventDefault();
				void send();
			}}
		>
			<h3 className="font-semibold">{t("referral.sendInvites.title")}</h3>
			<div className="flex gap-2">
				<Input
					type="email"
					aria-label={t("referral.sendInvites.title")}
					placeholder={t("referral.sendInvites.placeholder")}
					disabled={isSending}
					value={email}
					onChange={(event) => setEmail(event.target.value)}
				/>
				<Button type="submit" look="primary" icon={Send} isBusy={isSending} disabled={!email.trim()}>
					{t(`referral.sendInvites.${isSending ? "sending" : "send"}`)}
				</Button>
			</div>
		</form>
	);
}
