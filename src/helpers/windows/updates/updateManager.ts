/*
 * Looks for new versions in two places, a release policy and a feed, and takes an update from
 * offer through download to installation. Both the timed check and the one a window asks for apply
 * the policy first, because the feed check reads the fields the policy has written. A separate
 * phase guards download and installation and steps back when one of them fails. Events carry the
 * results to the main window and the control panel, and the status getters answer from the same
 * fields. Without a facility, as in development, checks, download and installation end early.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { type EventValue, sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { UpdateNotificationData } from "#types/notices.ts";
import type { ShellApp } from "#types/shell.ts";
import type {
	AppVersionResult,
	UpdateCheckResult,
	UpdateInfoResult,
	UpdateResult,
	UpdateSource,
	UpdateStatusResult,
} from "#types/updates.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { formatBytes } from "#utils/lib/formatBytes.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { updatesByHand } from "#utils/windows/manualUpdate.ts";
import type { ReleasePolicyEvaluation } from "#utils/windows/releasePolicy.ts";
import type { FeedRelease } from "#utils/windows/updateFeed.ts";
import { evaluateReleasePolicy, hasReleasePolicy } from "./appReleaseChecker.ts";
import { createUpdateFacility } from "./createUpdateFacility.ts";
import type { UpdateFacility } from "./updateFacility.ts";

const FIRST_CHECK_MS = 3000;
const CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;

type UpdateChannel =
	| "update-available"
	| "update-not-available"
	| "update-error"
	| "update-download-progress"
	| "update-downloaded";

interface UpdateNeeds {
	app: Pick<ShellApp, "platform" | "version" | "dataPath" | "quit">;
	windowManager: Pick<
		WindowManager,
		| "mainWindow"
		| "sendToControlPanel"
		| "notificationPrefs"
		| "showUpdateNotification"
		| "dismissUpdateNotification"
		| "setForceUpdateLock"
	>;
	/** The tray shows what a required update has locked. */
	updateTrayMenu?(): void;
	env?: NodeJS.ProcessEnv;
	log?: Pick<Log, "debug" | "info" | "warn" | "error">;
}

/** Offers new versions, which the release feed or the maker's release policy announce, and installs them where it may. */
export class UpdateManager {
	/** This version is older than the release policy allows. */
	forceUpdate = false;
	/**
	 * Set by either source. Nothing but _forgetOffer clears it, and that leaves it alone once a
	 * download is complete.
	 */
	private updateAvailable = false;
	private lastUpdateInfo: UpdateInfoResult | null = null;
	/**
	 * Who stands behind the offer. A background feed check doesn't write it, so it can be null
	 * while the feed has something to offer; _offerOf then fills in "feed".
	 */
	private policySource: UpdateSource | null = null;
	private minVersion: string | null = null;
	/**
	 * Runs from left to right. A failed download falls back to "idle" and a failed installation to
	 * "downloaded", so that either can be tried again.
	 */
	private phase: "idle" | "downloading" | "downloaded" | "installing" = "idle";
	private timers: NodeJS.Timeout[] = [];
	private readonly env: NodeJS.ProcessEnv;
	private readonly log: NonNullable<UpdateNeeds["log"]>;
	/** Null in a development run, which nothing may replace. */
	private readonly facility: UpdateFacility | null;

	constructor(private readonly needs: UpdateNeeds) {
		this.env = needs.env ?? process.env;
		this.log = needs.log ?? debugLogger;
		const isDevelopment = this.env.NODE_ENV === "development";
		this.facility = isDevelopment ? null : createUpdateFacility(needs.app, this.env, this.log);
	}

	// ---- checking

	checkForUpdatesOnStartup(): void {
		if (!this.facility) return;
		const check = () => inBackground(this.log, "The update check", this.runStartupOrPeriodicCheck());
		// Both timers start now: the first check comes after 3 seconds, the second 4 hours after
		// start-up, and then one every 4 hours.
		this.timers = [setTimeout(check, FIRST_CHECK_MS), setInterval(check, CHECK_INTERVAL_MS)];
	}
	async runStartupOrPeriodicCheck(): Promise<void> {
		if (!this.facility) return;
		const policy = await this.applySupabasePolicy();
		if (!this.facility.hasFeed) {
			// With no feed to ask, a null policy leaves nothing to support an earlier offer, so
			// the windows are told. If nothing was on offer, nothing is sent.
			if (policy || !this.updateAvailable) return;
			this._forgetOffer();
			return this._send("update-not-available", await this.getAppVersion());
		}
		const checking = this._checkFeed(this.facility, { isBackground: true, showNotification: !policy }); // one notice is enough
		await Promise.allSettled([checking]); // the next check may find the feed again
	}

	/** Asked for by a window, which shows the answer itself. */
	async checkForUpdates(): Promise<UpdateCheckResult> {
		const nothing = { updateAvailable: false, forceUpdate: false, policySource: null };
		if (!this.facility) return { ...nothing, message: "Update checks are disabled in development mode" };
		const policy = await this.applySupabasePolicy({ showNotification: false });
		// Begun after the policy was applied, since _checkFeed needs the new forceUpdate and
		// policySource. Without a feed it counts as a check that found nothing.
		const checking = this.facility.hasFeed
			? this._checkFeed(this.facility, { isBackground: false, showNotification: false })
			: Promise.resolve(null);
		if (policy) {
			await Promise.allSettled([checking]); // the offer of the policy stands without a feed
			const { forceUpdate, latestVersion, minVersion, releaseNotes } = policy;
			return {
				updateAvailable: true,
				version: latestVersion,
				forceUpdate,
				latestVersion,
				minVersion,
				releaseNotes,
				policySource: "supabase",
			};
		}
		// Without a policy the feed has the only answer, so its failure rejects here and reaches
		// the caller, after _checkFeed has sent "update-error". The fields below then keep their
		// values.
		const release = await checking;
		this._setForceUpdate(false);
		this.policySource = release ? "feed" : null;
		this.minVersion = null;
		if (release) {
			const { version } = release;
			const rest = { forceUpdate: false, minVersion: null, policySource: "feed" } as const;
			// Later keys win over those of the release. A release 1.4.0 is answered with both
			// version and latestVersion "1.4.0".
			return { ...release, ...rest, updateAvailable: true, latestVersion: version };
		}
		this._forgetOffer(); // of a policy that was withdrawn
		return { ...nothing, message: "You are running the latest version" };
	}

	/** Null when the policy asks for nothing or can't be reached. */
	async applySupabasePolicy({ showNotification = true } = {}): Promise<ReleasePolicyEvaluation | null> {
		const policy = await evaluateReleasePolicy(this.needs.app.version, this.env, this.log);
		if (!policy) {
			// A finished download keeps its offer, its source and its lock, even if the policy no
			// longer asks for it.
			if (this._isDownloaded()) return null;
			// Has to run before _setForceUpdate, which clears the flag tested here. The offer
			// stays, but is no longer required. It is copied, because getUpdateInfo may have
			// handed out the old object.
			if (this.forceUpdate && this.lastUpdateInfo) {
				this.lastUpdateInfo = { ...this.lastUpdateInfo, forceUpdate: false };
				this._send("update-available", this.lastUpdateInfo); // else the control panel would stay locked
			}
			this._setForceUpdate(false);
			// What the policy has offered is withdrawn: the feed alone says now whether there is something new.
			if (this.policySource === "supabase") {
				this.policySource = null;
				this.minVersion = null;
			}
			return null;
		}
		const { forceUpdate, latestVersion, minVersion, releaseNotes, channel } = policy;
		const offer = {
			version: latestVersion,
			releaseNotes,
			forceUpdate,
			source: "supabase",
			minVersion,
		} as const;
		this._setForceUpdate(forceUpdate);
		this.policySource = "supabase";
		this.minVersion = minVersion;
		this.updateAvailable = true;
		this.lastUpdateInfo = offer;
		// The channel travels with this event alone; lastUpdateInfo, and so getUpdateInfo, goes
		// without it.
		this._send("update-available", { ...offer, channel });
		if (showNotification) this._notify(offer, "available");
		return policy;
	}

	/** Answers what it offers. */
	private async _checkFeed(
		facility: UpdateFacility,
		{ isBackground, showNotification }: { isBackground: boolean; showNotification: boolean },
	): Promise<FeedRelease | null> {
		try {
			const { isUpdateAvailable, release } = await facility.check();
			if (isUpdateAvailable) {
				this.updateAvailable = true;
				// Replaces what the policy has stored in lastUpdateInfo with the release of the
				// feed, but keeps the policy's source and whether the update is required.
				const offer = this._offerOf(release);
				this._send("update-available", offer);
				if (showNotification) this._notify(offer, "available");
				return release;
			}
			// A feed that knows nothing newer must not cancel what the policy offers, so the offer
			// is dropped only if the policy has no part in it.
			if (!this.forceUpdate && this.policySource !== "supabase") this._forgetOffer();
			this._send("update-not-available", release);
			return null;
		} catch (error) {
			// Nobody waits for a check in the background, and machines are often offline.
			if (isBackground) this.log.warn("Feed update check failed", errorMessage(error), "updater");
			else this._fail("Feed update check failed", error);
			// Thrown on in both cases, so that the caller decides: the background check swallows
			// it, while checkForUpdates passes it on unless a policy has answered.
			throw error;
		}
	}

	// ---- download and installation

	async downloadUpdate(): Promise<UpdateResult> {
		const { facility } = this;
		if (!facility) return { success: false, message: "Update downloads are disabled in development mode" };
		if (updatesByHand(this.needs.app.platform)) {
			const message = "This build updates through the install guide, not an in-app download";
			return { success: false, manualInstall: true, message };
		}
		// A second request joins the running download: it is answered at once and doesn't wait for
		// the end.
		if (this.phase === "downloading") return { success: true, message: "Download already in progress" };
		if (this._isDownloaded()) {
			return { success: true, message: "Update already downloaded. Ready to install." };
		}
		// Set before the first await. Otherwise a second call could get past the checks above
		// while the feed is being asked, and start another download.
		this.phase = "downloading";
		try {
			// The policy may have offered the update before any look at the feed.
			await facility
				.check()
				.catch((error: unknown) => this.log.warn("Feed update check failed", errorMessage(error), "updater"));
			// A failed check was only logged, so the download is tried all the same, and it is its
			// own failure that the caller gets.
			const release = await facility.download((progress) => {
				const { percent, transferred, total } = progress;
				const size = `${formatBytes(transferred)} of ${formatBytes(total)}`;
				this.log.debug(`Update download: ${percent.toFixed(2)}%, ${size}`, undefined, "updater");
				this._send("update-download-progress", progress);
			});
			// Changed before the events go out, so that a window which asks for the status on
			// hearing them finds the update downloaded.
			this.phase = "downloaded";
			const offer = this._offerOf(release);
			this._send("update-downloaded", offer);
			this._notify(offer, "downloaded");
			return { success: true, message: "Update download started" };
		} catch (error) {
			// Lets the next request start afresh. Windows learn of the failure by event, the
			// caller by the rejection.
			this.phase = "idle";
			this._fail("The update download failed", error);
			throw error;
		}
	}

	async installUpdate(): Promise<UpdateResult> {
		if (!this.facility)
			return { success: false, message: "Update installation is disabled in development mode" };
		if (this.phase === "installing") {
			return { success: false, message: "Update installation already in progress" };
		}
		if (this.phase !== "downloaded") return { success: false, message: "No update available to install" };
		// Taken before the await, so that a second call is turned away while the first still
		// prepares the installation.
		this.phase = "installing";
		try {
			await this.facility.install();
		} catch (error) {
			this.phase = "downloaded"; // nothing else has changed: hotkeys and windows work on
			// No "update-error" event goes out here, unlike after a failed download: the caller
			// hears of it through the rejection.
			this.log.error("The update installation failed", error, "updater");
			throw error;
		}
		setImmediate(() => this.needs.app.quit()); // the caller's answer leaves first
		return { success: true, message: "Update installation started" };
	}

	/** When the application quits. An update that was downloaded is installed without another question. */
	cleanup(): void {
		// In Node, clearTimeout ends an interval too, so one loop serves both timers.
		for (const timer of this.timers) clearTimeout(timer);
		// After installUpdate the phase is "installing", so the quit which that method causes
		// doesn't ask for a second installation here.
		if (this.phase === "downloaded") this.facility?.installOnQuit();
	}

	// ---- what is known

	async getUpdateStatus(): Promise<UpdateStatusResult> {
		const { updateAvailable, forceUpdate, policySource, minVersion } = this;
		const isDevelopment = this.facility === null;
		const updateDownloaded = this._isDownloaded();
		const hasSource = this.facility?.hasFeed || hasReleasePolicy(this.env);
		const state = { updateAvailable, updateDownloaded, forceUpdate, policySource, minVersion };
		return { ...state, isDevelopment, hasSource };
	}
	async getUpdateInfo(): Promise<UpdateInfoResult | null> {
		return this.lastUpdateInfo;
	}
	async getAppVersion(): Promise<AppVersionResult> {
		return { version: this.needs.app.version };
	}

	/**
	 * An update being installed counts as well: its offer must not be forgotten or withdrawn
	 * halfway.
	 */
	private _isDownloaded(): boolean {
		return this.phase === "downloaded" || this.phase === "installing";
	}
	private _setForceUpdate(isForced: boolean): void {
		// The notice of a required update has no way to close it.
		if (this.forceUpdate && !isForced)
			this.needs.windowManager.dismissUpdateNotification({ persistent: false });
		// The notice is dismissed above only on the change from required to not required, which is
		// why the old value is compared before it is overwritten.
		this.forceUpdate = isForced;
		// Without a facility nothing could be installed, so a required update is noted in
		// forceUpdate but locks no window.
		this.needs.windowManager.setForceUpdateLock(isForced && this.facility !== null);
		this.needs.updateTrayMenu?.();
	}
	private _offerOf(release: FeedRelease): UpdateInfoResult {
		const { forceUpdate, policySource } = this;
		this.lastUpdateInfo = { ...release, forceUpdate, source: policySource ?? "feed" };
		return this.lastUpdateInfo;
	}
	/**
	 * Leaves policySource and minVersion to the callers.
	 */
	private _forgetOffer(): void {
		if (this._isDownloaded()) return;
		this.updateAvailable = false;
		this.lastUpdateInfo = null;
	}

	private _notify(offer: UpdateInfoResult, state: UpdateNotificationData["state"]): void {
		const { windowManager } = this.needs;
		// Read for each notice, so a changed setting counts from the next one. Both switches must
		// be on; the events of _send go out regardless.
		const { notificationsEnabled, notifyUpdates } = windowManager.notificationPrefs;
		if (!notificationsEnabled || !notifyUpdates) return;
		inBackground(this.log, "The update notice", () => windowManager.showUpdateNotification(offer, state));
	}
	private _fail(message: string, error: unknown): void {
		this.log.error(message, error, "updater");
		this._send("update-error", { message: errorMessage(error) });
	}
	/** Asked for anew each time: the control panel may be opened later than the first check. */
	private _send<C extends UpdateChannel>(channel: C, ...value: EventValue<C>): void {
		const { windowManager } = this.needs;
		sendEvent(windowManager.mainWindow?.page, channel, ...value);
		windowManager.sendToControlPanel(channel, ...value);
	}
}
