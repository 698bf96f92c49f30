import "./titleBar.css";
import { LogOut } from "lucide-react";
import { useTranslation } from "react-i18next";
import { AccountPicture } from "#renderer/account/AccountPicture.tsx";
import { leaveAccount } from "#renderer/account/leaveAccount.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { logger } from "#renderer/app/logger.ts";
import { Menu, MenuItem, MenuLabel } from "#renderer/ui/Menu.tsx";
import type { AuthUser } from "#utils/account/authUser.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

const initialOf = ({ name, email }: Partial<AuthUser>): string =>
	(name?.trim() || email?.trim() || "U").charAt(0).toUpperCase();

/** Nothing while nobody is signed in. */
export function AccountMenu() {
	const { t } = useTranslation();
	const { isSignedIn, user } = useAuth();
	if (!isSignedIn) return null;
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
				>
					<AccountPicture address={account.image} name="">
						{initialOf(account)}
					</AccountPicture>
				</button>
			}
		>
			<MenuLabel>{title}</MenuLabel>
			{account.email && <p className="truncate px-2 pb-1">{account.email}</p>}
			<MenuItem icon={LogOut} onSelect={() => inBackground(logger, "Signing out", leaveAccount())}>
				{t("auth.signOut")}
			</MenuItem>
		</Menu>
	);
}
