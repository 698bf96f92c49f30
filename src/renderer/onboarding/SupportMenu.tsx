/*
 * Offers a menu of the places that the build settings name. An entry opens its target through
 * `openSupportUrl` unless it brings an opener of its own, as the mail address does with `writeTo`,
 * which falls back to `openSupportUrl` in turn.
 */
import { BookOpen, Bug, CircleHelp, Mail, MessageCircle } from "lucide-react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { Menu, MenuItem } from "#renderer/ui/Menu.tsx";
import { settle } from "#utils/lib/settle.ts";

async function openSupportUrl(url: string): Promise<void> {
	// A failure ends up in the log; the menu shows nothing of it.
	const answer = await settle(bridge.openExternal(url));
	if (!answer.success) logger.error("Failed to open URL", { error: answer.error }, "support");
}

/** Where no program writes mail, the address is taken to one on the web. */
async function writeTo(address: string): Promise<void> {
	const answer = await settle(bridge.openExternal(`mailto:${address}`));
	// The web form is tried after a failed `mailto:` alone, else two drafts would open. There
	// URLSearchParams encodes the address, so that a "+" in it arrives as "%2B" and isn't read as
	// a space.
	if (answer.success) return;
	await openSupportUrl(`https://mail.google.com/mail/?${new URLSearchParams({ view: "cm", to: address })}`);
}

/** Leads where those who publish this build can be asked; absent when they have named no such place. */
export function SupportMenu() {
	const { t } = useTranslation();
	const { docsUrl, communityUrl, supportEmail, issuesUrl } = bridge.getBuildSettings();
	// Entries whose setting is missing or empty are filtered out, so with two places named the
	// menu has two items. The mail entry holds a bare address, not a URL, which is why it needs
	// its own `open`.
	const places = [
		{ to: docsUrl, icon: BookOpen, text: t("support.documentation") },
		{ to: communityUrl, icon: MessageCircle, text: t("support.joinDiscord") },
		{ to: supportEmail, icon: Mail, text: t("support.contactSupport"), open: writeTo },
		{ to: issuesUrl, icon: Bug, text: t("support.submitBug") },
	].filter(({ to }) => to);
	if (places.length === 0) return null;
	const label = t("sidebar.support");
	return (
		<Menu
			label={label}
			align="end"
			trigger={<BareIconButton icon={CircleHelp} label={label} title={label} />}
		>
			{places.map(({ to, icon, text, open = openSupportUrl }) => (
				<MenuItem key={text} icon={icon} onSelect={() => void open(to)}>
					{text}
				</MenuItem>
			))}
		</Menu>
	);
}
