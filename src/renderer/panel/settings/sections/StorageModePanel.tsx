/*
 * Lets the user choose between settings on this device and a sync with the account's cloud, and
 * shows when they were last synced. Choosing the cloud while signed out opens a sign-in dialog,
 * and its completion leads into the same step as a choice made while signed in. The choice itself
 * lies in the settings store; only the open dialog is local state.
 */
import type { TFunction } from "i18next";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { AuthenticationStep } from "#renderer/account/AuthenticationStep.tsx";
import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { logger } from "#renderer/app/logger.ts";
import { useSettingsStore } from "#renderer/settings/settingsStore.ts";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { SettingGroup, SettingRow } from "#renderer/ui/Rows.tsx";
import { Select } from "#renderer/ui/Select.tsx";
import { useNow } from "#renderer/ui/useNow.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { WhoGetsWords } from "./WhoGetsWords.tsx";

const text = "settingsPage.privacy";
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Who gets the user's words, and where the settings lie: without an address to sign in to that is this device alone. */
export function StorageModePanel() {
	const { t } = useTranslation();
	const { isSignedIn } = useAuth();
	// Both must hold. After signing out the stored wish may still be true, yet the Select shows
	// "local" and the time of the last sync is hidden.
	const isBackedUp = useSettingsStore((state) => state.cloudBackupEnabled) && isSignedIn;
	const setIsBackedUp = useSettingsStore((state) => state.setCloudBackupEnabled);
	const [isSigningIn, setIsSigningIn] = useState(false);
	// Reached from the Select when signed in, or from the dialog once signing in is complete;
	// closing the dialog does nothing in the first case. The setting is stored before the sync
	// starts and doesn't wait for its outcome.
	const begin = () => {
		setIsSigningIn(false);
		setIsBackedUp(true);
		inBackground(logger, "The sync with the account's cloud", async () => {
			// Loaded only here, when a sync is really wanted.
			const { syncService } = await import("#renderer/account/sync/syncService.ts");
			await syncService.syncAll();
		});
	};
	const choose = (mode: string) => {
		if (mode === "local") setIsBackedUp(false);
		else if (isSignedIn) begin();
		else setIsSigningIn(true);
	};
	return (
		<>
			<SettingGroup id="settings-privacy" title={t(`${text}.title`)} description={t(`${text}.description`)}>
				<WhoGetsWords />
				{isHostedAuthConfigured && (
					<SettingRow label={t(`${text}.storageMode`)} description={t(`${text}.storageModeDescription`)}>
						<Select
							className="w-50"
							value={isBackedUp ? "cloud" : "local"}
							onChange={choose}
							options={[
								{ value: "local", label: t(`${text}.localOnly`) },
								{ value: "cloud", label: t(`${text}.cloudSync`) },
							]}
						/>
					</SettingRow>
				)}
			</SettingGroup>
			{isBackedUp && <LastSynced />}
			<Dialog isOpen={isSigningIn} onClose={() => setIsSigningIn(false)} title={t(`${text}.storageMode`)}>
				<AuthenticationStep showBranding={false} onAuthComplete={begin} />
			</Dialog>
		</>
	);
}

function LastSynced() {
	const { t, i18n } = useTranslation();
	// A minute is the smallest step that the text below can show.
	const now = useNow(MINUTE);
	const time = Date.parse(localStorage.getItem("lastSyncedAt.settings") ?? "");
	// A time that can't be parsed gives NaN, and then no line is drawn.
	if (Number.isNaN(time)) return null;
	return (
		<p className="mx-1 mt-2 mb-6 text-sm text-muted">
			{t(`${text}.lastSynced`, { time: formatAge(time, now, t, i18n.language) })}
		</p>
	);
}

/**
 * The age is rounded down: 90 000 ms is 1 minute, 7 200 000 ms is 2 hours. From 24 hours on the
 * date and time are shown instead, without a year. A time slightly ahead of the clock gives a
 * negative age and counts as just now.
 */
function formatAge(time: number, now: number, t: TFunction, language: string): string {
	const age = now - time;
	if (age < MINUTE) return t(`${text}.justNow`);
	if (age < HOUR) return t(`${text}.minutesAgo`, { count: Math.floor(age / MINUTE) });
	if (age < DAY) return t(`${text}.hoursAgo`, { count: Math.floor(age / HOUR) });
	const format = { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" } as const;
	return new Intl.DateTimeFormat(language, format).format(time);
}
