/*
 * Tells how system sound can be recorded on this platform and whether that is already allowed, and
 * asks for permission where asking can help. Linux is answered from the portal manager, Windows is
 * granted at once, and other platforms depend on the tap manager. Nothing is remembered between
 * calls, so a request ends by reading the state again.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { SystemAudioAccessResult } from "#types/platform.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { AudioTapManager } from "./audioTapManager.ts";
import type { LinuxPortalAudioManager } from "./linuxPortalAudioManager.ts";

interface PlanNeeds {
	audioTapManager: Pick<AudioTapManager, "isSupported" | "getPermissionStatus" | "requestAccess">;
	/** Opens the system's page of permissions. */
	openSettings(): Promise<unknown>;
	linuxPortalAudioManager: Pick<
		LinuxPortalAudioManager,
		"getCapability" | "hasStoredRestoreToken" | "requestAccess"
	>;
	platform?: string;
	log?: Pick<Log, "warn">;
}
/**
 * The other answers for Windows and the tap are spread over this one, so they keep its false
 * flags. That is why a request on Windows returns early: `supportsOnboardingGrant` stays false.
 */
const UNSUPPORTED: SystemAudioAccessResult = {
	granted: false,
	status: "unsupported",
	mode: "unsupported",
	supportsPersistentGrant: false,
	supportsPersistentPortalGrant: false,
	supportsNativeCapture: false,
	supportsOnboardingGrant: false,
	requiresRuntimeSharePrompt: false,
	strategy: "unsupported",
	restoreTokenAvailable: false,
	portalVersion: null,
};

/** How this machine records what it plays, and whether it may. */
export class SystemAudioPlan {
	constructor(private readonly needs: PlanNeeds) {}

	/**
	 * An arrow function, so that it keeps its `this` when it is handed on as a callback.
	 */
	getSystemAudioAccess = async (): Promise<SystemAudioAccessResult> => {
		const { platform = process.platform } = this.needs;
		if (platform === "linux") return this._getLinuxSystemAudioAccess();
		if (platform === "win32")
			return { ...UNSUPPORTED, granted: true, status: "granted", mode: "loopback", strategy: "loopback" };
		const { audioTapManager } = this.needs;
		if (!audioTapManager.isSupported()) return UNSUPPORTED;
		const status = audioTapManager.getPermissionStatus();
		return { ...UNSUPPORTED, granted: status === "granted", status, mode: "native", strategy: "native" };
	};

	/** Asks the user where that is possible. */
	async requestSystemAudioAccess(): Promise<SystemAudioAccessResult> {
		const access = await this.getSystemAudioAccess();
		const { audioTapManager, linuxPortalAudioManager, openSettings, log = debugLogger } = this.needs;
		if (access.mode === "native") {
			// A request that rejects counts as a refusal, and the settings open for it as well.
			const granted = await audioTapManager.requestAccess().catch(() => false);
			if (!granted) await openSettings();
			// The status is read anew, but the answer to the request decides `granted`.
			return { ...(await this.getSystemAudioAccess()), granted };
		}
		if (!access.supportsOnboardingGrant) return access;
		try {
			await linuxPortalAudioManager.requestAccess();
		} catch (error) {
			const meta = { error: errorMessage(error) };
			// Not thrown on: the caller learns the outcome from the state that is read next.
			log.warn("Linux system audio persistent grant failed", meta, "meeting");
		}
		return this.getSystemAudioAccess();
	}

	private async _getLinuxSystemAudioAccess(): Promise<SystemAudioAccessResult> {
		const portal = this.needs.linuxPortalAudioManager;
		const capability = await portal.getCapability();
		const isPersistent = capability.supportsPersistentGrant;
		// A stored token counts only where the portal can keep a grant. Without one the user is
		// prompted at each recording.
		const granted = isPersistent && portal.hasStoredRestoreToken();
		// A helper that isn't there is no error for the caller; other errors are passed on.
		const isMissing = capability.error?.includes("helper binary not found");
		return {
			granted,
			status: granted ? "granted" : isPersistent ? "not-determined" : "unknown",
			mode: "portal",
			supportsPersistentGrant: isPersistent,
			supportsPersistentPortalGrant: capability.supportsPersistentPortalGrant,
			supportsNativeCapture: capability.supportsNativeCapture,
			supportsOnboardingGrant: isPersistent,
			requiresRuntimeSharePrompt: !granted,
			strategy: isPersistent ? "portal-helper" : "browser-portal",
			restoreTokenAvailable: granted,
			portalVersion: capability.portalVersion,
			...(capability.error && !isMissing && { error: capability.error }),
		};
	}
}
