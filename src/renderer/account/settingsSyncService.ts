import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { canWorkHere, type InstalledModels, loadInstalledModels } from "#renderer/catalogue/canWorkHere.ts";
import { chooseUntilPreset } from "#renderer/catalogue/presetInstall.ts";
import { followTextChoice } from "#renderer/settings/migrations.ts";
import { STORED_KEYS, type StoredKey, storedRow } from "#renderer/settings/settingsState.ts";
import { hydrateFromLocalStorage, SETTINGS_KEYS_TO_SYNC } from "#renderer/settings/sync.ts";
import { useRunningRecordings } from "#renderer/windows/runningRecordings.ts";
import { hasUnsentSettings, mergeSettings } from "#utils/account/mergeSettings.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { useAccountState } from "./accountState.ts";
import { getSession, isAccountGone } from "./authProvider.ts";
import { agreeOn, keepElsewhere, moveIn, readAgreed, readElsewhere, readLocal } from "./settingsOwner.ts";
import { startWindowsAnew } from "./startWindowsAnew.ts";

const scope = "settingsSync";
const PUSH_DELAY_MS = 2000;
/** Each time another computer was faster. */
const PUSH_TRIES = 5;
const PULL_INTERVAL_MS = 300_000;
/** Whoever waits longer for the account goes on without it. */
const PATIENCE_MS = 10_000;
/** Whoever leaves takes along on this computer what the account hasn't got. */
const LEAVING_MS = 3000;
/** Shown in the settings. */
const LAST_SYNC = "lastSyncedAt.settings";

interface SyncResult {
	success: boolean;
	/** The account had settings. */
	pulled?: boolean;
	pushed?: boolean;
	error?: string;
}
const DISABLED: SyncResult = { success: false, error: "Sync disabled" };
const SIGNED_OUT: SyncResult = { success: false, error: "Not authenticated" };

const isStored = (name: string): name is StoredKey => (STORED_KEYS as readonly string[]).includes(name);

/** One after the other in all windows: an answer from before a push would undo what was pushed. */
const inTurn = (failure: string, work: () => Promise<SyncResult>): Promise<SyncResult> =>
	navigator.locks.request("settings-backup", () => attempt(logger, { failure, scope }, work));

const orLate = (work: Promise<SyncResult>, patienceMs = PATIENCE_MS): Promise<SyncResult> =>
	Promise.race([
		work,
		new Promise<SyncResult>((resolve) => {
			setTimeout(() => resolve({ success: false, error: "The account doesn't answer" }), patienceMs);
		}),
	]);

const noteSync = (): void => localStorage.setItem(LAST_SYNC, new Date().toISOString());

/** Keeps the settings of this window's user in their account, and brings them to the user's other computers. */
class SettingsSyncService {
	private pushTimer: ReturnType<typeof setTimeout> | undefined;
	private pullTimer: ReturnType<typeof setTimeout> | undefined;
	private pulling: Promise<SyncResult> | null = null;
	/** Whose settings were seen in this session. Before that, a new computer's defaults would replace them. */
	private seen: { owner: string; at?: string } | null = null;

	/** On until the user switches it off. */
	canSync(): boolean {
		return (localStorage.getItem("cloudBackupEnabled") ?? "true") === "true";
	}

	startAutoSync(): void {
		if (!this.canSync()) return;
		// A dictation ends with the key that began it, and another computer may have changed that.
		if (useRunningRecordings.getState().length === 0) void this.pullFromCloud();
		this.scheduleNextPull();
	}
	stopAutoSync(): void {
		clearTimeout(this.pushTimer);
		clearTimeout(this.pullTimer);
	}
	private scheduleNextPull(): void {
		clearTimeout(this.pullTimer);
		this.pullTimer = setTimeout(() => this.startAutoSync(), PULL_INTERVAL_MS);
	}

	/** A setting has changed. Only the last of several quick changes leads to a push. */
	debouncedPush(): void {
		clearTimeout(this.pushTimer);
		if (this.canSync()) this.pushTimer = setTimeout(() => void this.pushToCloud(), PUSH_DELAY_MS);
	}

	/** Asked again while it runs, it answers the same. */
	pullFromCloud(): Promise<SyncResult> {
		this.pulling ??= inTurn("Settings pull failed", () => this._pull()).finally(() => {
			this.pulling = null;
		});
		return this.pulling;
	}
	/** After a sign-in, while the user waits. What comes later is taken over behind the open window. */
	pullForLogin(): Promise<SyncResult> {
		return orLate(this.pullFromCloud());
	}
	/** Before the user leaves: succeeds only when the account has everything. */
	pushWaiting(): Promise<SyncResult> {
		clearTimeout(this.pushTimer);
		return orLate(this.pushToCloud(), LEAVING_MS);
	}
	private pushToCloud(): Promise<SyncResult> {
		return inTurn("Settings push failed", () => this._push());
	}

	/** None either for whoever has switched the backup off while the service was asked for it. */
	private async _findToken(): Promise<string | undefined> {
		const session = await getSession();
		return this.canSync() ? session?.access_token : undefined;
	}

	/** A new account gets all of them. */
	private _hasUnsent(owner: string): boolean {
		return !this.seen?.at || hasUnsentSettings(SETTINGS_KEYS_TO_SYNC, readLocal(), readAgreed(owner));
	}

	private async _pull(): Promise<SyncResult> {
		const owner = useAccountState.getState().user?.id;
		if (!owner) return SIGNED_OUT;
		if (!(await moveIn(owner))) {
			startWindowsAnew();
			return SIGNED_OUT;
		}
		if (!this.canSync()) return DISABLED;
		const token = await this._findToken();
		if (!token) return SIGNED_OUT;
		const { settings: remote, updatedAt, error } = await bridge.syncPullSettings(token);
		if (error) throw new Error(error);
		const installed = await loadInstalledModels();
		const days = Number(remote?.audioRetentionDays);
		const keepsRetention = days > 0 && (await bridge.countExpiredAudio(days)) > 0;
		if (!this.canSync()) return DISABLED; // switched off meanwhile
		if (!remote && (await isAccountGone())) return SIGNED_OUT;
		this.seen = { owner, at: updatedAt };
		if (remote) this._takeOver(owner, remote, installed, keepsRetention);
		if (this._hasUnsent(owner)) this.debouncedPush();
		return { success: true, pulled: remote !== null };
	}
	private _takeOver(
		owner: string,
		remote: Record<string, unknown>,
		installed: InstalledModels,
		keepsRetention: boolean,
	): void {
		const { taken, agreed, elsewhere } = mergeSettings({
			remote,
			local: readLocal(),
			agreed: readAgreed(owner),
			left: readElsewhere(),
			isSetting: isStored,
			canWork: (who) => canWorkHere(who, installed),
			keepsRetention,
		});
		keepElsewhere(Object.fromEntries(elsewhere.map((name) => [name, remote[name]])));
		// Whoever has chosen a preset here hasn't taken that back on another computer.
		chooseUntilPreset(() => {
			for (const [name, text] of Object.entries(taken)) localStorage.setItem(name, text);
			followTextChoice(localStorage);
			agreeOn(owner, agreed);
			noteSync();
			hydrateFromLocalStorage(Object.keys(taken).filter(isStored), { isRestore: true });
		});
		logger.info("Settings pulled from cloud", { changed: Object.keys(taken) }, scope);
	}

	private async _push(triesLeft = PUSH_TRIES): Promise<SyncResult> {
		if (!this.canSync()) return DISABLED;
		const owner = useAccountState.getState().user?.id;
		if (!owner || this.seen?.owner !== owner) return SIGNED_OUT;
		if (!this._hasUnsent(owner)) return { success: true };
		const found = await this._pull(); // another computer may have written since, and what it changed must stay
		if (!found.success) return found;
		const local = readLocal();
		const token = await this._findToken();
		if (!token) return SIGNED_OUT;
		const values = SETTINGS_KEYS_TO_SYNC.map((key) => {
			const { initial, read } = storedRow(key);
			const text = local[key];
			return [key, text === undefined ? initial : read(text)];
		});
		const all = { ...Object.fromEntries(values), ...readElsewhere() };
		const answer = await bridge.syncPushSettings(all, token, this.seen.at);
		if (!answer.success && answer.code === "CHANGED_ELSEWHERE" && triesLeft > 1)
			return this._push(triesLeft - 1);
		if (!answer.success) throw new Error(answer.error);
		this.seen.at = answer.updatedAt;
		agreeOn(owner, local);
		noteSync();
		logger.info("Settings pushed to cloud", undefined, scope);
		return { success: true, pushed: true };
	}
}
export const settingsSyncService = new SettingsSyncService();
