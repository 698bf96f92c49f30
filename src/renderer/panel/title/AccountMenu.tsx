import "./titleBar.css";
import { LogOut } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { AccountPicture } from "#renderer/account/AccountPicture.tsx";
import { leaveAccount } from "#renderer/account/leaveAccount.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { logger } from "#renderer/app/logger.ts";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { Menu, MenuItem, MenuLabel } from "#renderer/ui/Menu.tsx";
import type { AuthUser } from "#utils/account/authUser.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

const initialOf = ({ name, email }: Partial<AuthUser>): string =>
	(name?.trim() || email?.trim() || "U").charAt(0).toUpperCase();

/** Nothing while nobody is signed in. */
export function AccountMenu() {
	const { t } = useTranslation();
	const { isSignedIn, user } = useAuth();
	const [isLeaving, setIsLeaving] = useState(false);
	if (!isSignedIn) return null;
	const leave = async () => {
		setIsLeaving(true); // without a network it takes a while
		await leaveAccount().finally(() => setIsLeaving(false));
	};
	const account: Partial<AuthUser> = user ?? {};
	const title = t("studio.titlebar.account");
	return (
		<Menu
			label={title}
			align="end"
			trigger={
				<button
					type="button"
					className="avatar overflow-hidden"
					aria-label={title}
					title={account.email || t("sidebar.defaultUser")}
					aria-busy={isLeaving || undefined}
					disabled={isLeaving}
				>
					{isLeaving ? (
						<Spinner />
					) : (
						<AccountPicture address={account.image} name="">
							{initialOf(account)}
						</AccountPicture>
					)}
				</button>
			}
		>
			<MenuLabel>{title}</MenuLabel>
			{account.email && <p className="truncate px-2 pb-1">{account.email}</p>}
			<MenuItem icon={LogOut} onSelect={() => inBackground(logger, "Signing out", leave)}>
				{t("auth.signOut")}
			</MenuItem>
		</Menu>
	);
}
