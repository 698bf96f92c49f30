/*
 * Shows the account page in one of four states: a build without accounts, still loading, signed in
 * or signed out. Signed in, it offers to leave or delete the account. Both actions go through the
 * settings page's run under a fixed name, and their buttons are busy while that name is in
 * running. Deletion has a set order, first the service and then this computer, and a module
 * variable remembers that the first step is done so that another try begins with the second.
 */
import { LogOut, Trash2, TriangleAlert, User } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { AccountPicture } from "#renderer/account/AccountPicture.tsx";
import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import { deleteAccount } from "#renderer/account/authProvider.ts";
import { beginWithSignIn } from "#renderer/account/cloudMigration.ts";
import { leaveAccount } from "#renderer/account/leaveAccount.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsPage } from "#renderer/panel/settings/settingsPageState.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import type { AuthUser } from "#utils/account/authUser.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { settle } from "#utils/lib/settle.ts";
import { filesThatStay } from "./system/DataManagement.tsx";

/**
 * Start of the translation keys on this page; the deletion adds its own part to it.
 */
const text = "settingsPage.account";

/**
 * The order of the checks matters: a build without accounts is answered first, and a missing user
 * means signed out only once loading has ended. The hooks stand above the returns because React
 * needs them to run in the same order at each render.
 */
export function AccountSection() {
	const { t } = useTranslation();
	const { isLoaded, user } = useAuth();
	if (!isHostedAuthConfigured) return <NotConfigured />;
	// Until the session is known, placeholders are shown. Otherwise someone signed in would see
	// the invitation to sign in for a moment.
	if (!isLoaded)
		return (
			<SettingGroup title={t(`${text}.title`)}>
				<div className="setting" role="status" aria-label={t("common.loading")}>
					<div className="grid gap-2.5">
						<span className="skeleton w-36" />
						<span className="skeleton w-52" />
					</div>
				</div>
			</SettingGroup>
		);
	return user ? <SignedIn user={user} /> : <SignedOut />;
}

/** A build without an address to sign in to has no accounts. */
function NotConfigured() {
	const { t } = useTranslation();
	return (
		<SettingGroup title={t(`${text}.title`)} description={t(`${text}.notConfigured`)}>
			<SettingRow
				label={t(`${text}.featuresDisabled`)}
				description={t(`${text}.featuresDisabledDescription`)}
			>
				<Badge tone="warning">{t(`${text}.disabled`)}</Badge>
			</SettingRow>
		</SettingGroup>
	);
}

function SignedIn({ user }: { user: AuthUser }) {
	const { t } = useTranslation();
	// An account may have no name. The translated word then stands in the heading and is handed to
	// the picture as well.
	const name = user.name ?? t(`${text}.user`);
	const isForgotten = useIsForgottenAtQuit();
	return (
		<>
			<SettingGroup title={t(`${text}.title`)}>
				<div className="setting">
					<div className="flex items-center gap-3.5">
						<span className="grid size-10 shrink-0 place-items-center overflow-hidden rounded-full bg-sunken text-muted">
							<AccountPicture address={user.image} name={name}>
								<Icon of={User} size="lg" />
							</AccountPicture>
						</span>
						<span className="min-w-0">
							<b className="block truncate font-semibold">{name}</b>
							<small className="truncate">{user.email}</small>
						</span>
					</div>
					<Badge tone="success">{t(`${text}.signedIn`)}</Badge>
				</div>
				{isForgotten && (
					<div className="setting">
						<p className="flex gap-2 text-sm text-warning">
							<Icon of={TriangleAlert} />
							{t(`${text}.insecureTokenStorage`)}
						</p>
					</div>
				)}
			</SettingGroup>
			<SignOut />
			<DeleteAccount />
		</>
	);
}

/** Without a keyring the session lives in memory alone. */
function useIsForgottenAtQuit(): boolean {
	// False until the answer is there, so the warning doesn't flash up where a keyring exists.
	const [isForgotten, setIsForgotten] = useState(false);
	useEffect(() => {
		// Only "unavailable" brings the warning. If the question itself fails, that is logged and
		// the page shows no warning, since nothing is known.
		const ask = async () => setIsForgotten((await bridge.getSecretStorageMode()) === "unavailable");
		ask().catch((error: unknown) => logger.warn("The keyring's state is unknown", error, "auth"));
	}, []);
	return isForgotten;
}

function SignOut() {
	const { t } = useTranslation();
	const { run, running, showAlertDialog } = useSettingsPage();
	// Has to be the same name as the one given to run below, or the button would never look busy.
	const isLeaving = running.includes("signOut");
	// The failure is caught here, so run gets a promise that ends normally and the dialog is the
	// one place where the user hears of it.
	const leave = () =>
		leaveAccount().catch((error: unknown) => {
			logger.error("Sign out failed", error, "auth");
			showAlertDialog({
				title: t(`${text}.signOut.failedTitle`),
				description: t(`${text}.signOut.failedDescription`),
			});
		});
	return (
		<div className="panel mt-3 grid p-4">
			<Button
				look="outline-danger"
				icon={LogOut}
				isBusy={isLeaving}
				onClick={() => void run("signOut", leave)}
			>
				{t(`${text}.signOut.${isLeaving ? "signingOut" : "signOut"}`)}
			</Button>
		</div>
	);
}

/** Then another try, also after the settings were closed, has only this computer left to clear. */
let isAccountGone = false;

function DeleteAccount() {
	const { t } = useTranslation();
	const { run, running, showConfirmDialog, showAlertDialog } = useSettingsPage();
	const isDeleting = running.includes("deleteAccount");
	// The const assertion keeps the literal type, so the keys built from it can still be checked
	// against the known translations.
	const own = `${text}.deleteAccount` as const;

	/** The service first: as long as the account is there, nothing on this computer is touched. */
	const remove = async () => {
		// When an earlier try has already deleted the account, the empty object leaves error
		// undefined and the service isn't asked again.
		const { error } = isAccountGone ? {} : await deleteAccount();
		// Returning here leaves isAccountGone false and this computer untouched, so the next try
		// starts with the service again.
		if (error) {
			logger.error("Server account deletion failed", { error: error.message }, "auth");
			return showAlertDialog({
				title: t(`${own}.failedTitle`),
				description: t(`${own}.nothingDeletedDescription`),
			});
		}
		// Set before the local wipe. If cleanupApp fails now, the next press skips the service,
		// which no longer has an account to delete.
		isAccountGone = true;
		// The outcome is read from success, so a wipe that fails reaches the dialog below, whose
		// text differs from the one for a refusal by the service.
		const wiped = await settle(bridge.cleanupApp());
		if (!wiped.success) {
			logger.error("Account deletion failed", wiped, "auth");
			return showAlertDialog({ title: t(`${own}.failedTitle`), description: t(`${own}.failedDescription`) });
		}
		showAlertDialog({ title: t(`${own}.successTitle`), description: t(`${own}.successDescription`) });
	};
	// The dialog opens only after filesThatStay has answered, because its text is part of the
	// warning the user agrees to.
	const ask = async () =>
		showConfirmDialog({
			title: t(`${own}.title`),
			description: joinSentences(t(`${own}.description`), await filesThatStay(t)),
			confirmText: t(`${own}.confirmText`),
			variant: "destructive",
			// Not awaited: the confirmation needn't stay open, and progress shows on the button
			// through running.
			onConfirm: () => void run("deleteAccount", remove),
		});
	return (
		<div className="panel mt-3">
			<SettingRow label={t(`${own}.label`)} description={t(`${own}.labelDescription`)}>
				<Button size="sm" look="outline-danger" icon={Trash2} isBusy={isDeleting} onClick={() => void ask()}>
					{t(`${own}.${isDeleting ? "deleting" : "button"}`)}
				</Button>
			</SettingRow>
		</div>
	);
}

/**
 * Says that the account is optional for now and offers the way in; beginWithSignIn starts it
 * straight from the button.
 */
function SignedOut() {
	const { t } = useTranslation();
	return (
		<>
			<SettingGroup title={t(`${text}.title`)}>
				<SettingRow label={t(`${text}.notSignedIn`)} description={t(`${text}.notSignedInDescription`)}>
					<Badge tone="outline">{t(`${text}.offline`)}</Badge>
				</SettingRow>
			</SettingGroup>
			<div className="mt-3 grid gap-3 rounded-lg bg-primary-soft p-4">
				<div className="flex items-center gap-3.5">
					<span className="grid size-10 shrink-0 place-items-center rounded-full bg-surface text-primary">
						<Icon of={User} size="lg" />
					</span>
					<div>
						<b className="font-semibold">{t(`${text}.invitation.title`)}</b>
						<p className="text-sm text-muted">{t(`${text}.invitation.description`)}</p>
					</div>
				</div>
				<Button look="primary" onClick={beginWithSignIn}>
					{t(`${text}.invitation.button`)}
				</Button>
			</div>
		</>
	);
}
