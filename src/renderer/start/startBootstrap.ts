import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import {
	completeOnboarding,
	isOnboardingBegun,
	isOnboardingCompleted,
	isOverlayWanted,
} from "#renderer/account/onboardingState.ts";
import type { AuthState } from "#renderer/account/useAuth.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import { initializeSettings } from "#renderer/settings/initializeSettings.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hydrateFromLocalStorage } from "#renderer/settings/sync.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { accountSteps, catalogueSteps } from "./startupSteps.ts";

export type BootstrapPhase = "auth" | "settings" | "models" | "ready";
export interface BootstrapState {
	phase: BootstrapPhase;
	/** The window may leave its splash. Once true it stays true. */
	isReady: boolean;
	error: string | null;
	showOnboarding: boolean;
	needsReauth: boolean;
	/** The window went on with its local settings. */
	timedOut: boolean;
}
export const initialBootstrapState: BootstrapState = {
	phase: "auth",
	isReady: false,
	error: null,
	showOnboarding: false,
	needsReauth: false,
	timedOut: false,
};

/** Services that are silent hold nobody up: the splash lasts as long … */
const BOOTSTRAP_TIMEOUT_MS = 2900;
/** … but for a new computer whose settings may lie in the account. */
const RESTORE_TIMEOUT_MS = 10_000;
/** A warm start must not flash the splash. */
const MIN_SPLASH_MS = 500;

export interface BootstrapInput {
	auth: Omit<AuthState, "isLoaded">;
	isControlPanel: boolean;
}
type Report = (change: Partial<BootstrapState>) => void;

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Whether the user has to sign in again. Undefined: leave it as it is. */
export function decideReauth({ user, isGracePeriodOnly }: BootstrapInput["auth"]): boolean | undefined {
	if (user) return false;
	if (!isHostedAuthConfigured || isGracePeriodOnly) return undefined;
	getSettings().setIsSignedIn(false);
	return true;
}

/** Earlier versions had no first run, and dictated without a language model. */
async function recogniseEarlierUser(): Promise<void> {
	if (isOnboardingCompleted() || isOnboardingBegun()) return;
	if (!(await bridge.hasLocalData().catch(() => false))) return;
	completeOnboarding();
	languageModelSkip.set(true);
}

/**
 * Brings settings and catalogues up to date, and lets the window go on in time in any case. The answer
 * abandons the run: it stops at its next step and reports nothing more.
 */
export function startBootstrap(input: BootstrapInput, report: Report): () => void {
	let isAbandoned = false;
	const startedAt = performance.now(); // the clock may be set right now, after a login without a network
	const isRestore = input.auth.isSignedIn && !isOnboardingCompleted();
	const limit = isRestore ? RESTORE_TIMEOUT_MS : BOOTSTRAP_TIMEOUT_MS;

	const restoreFromAccount = async () => {
		const wasBegun = isOnboardingCompleted() || isOnboardingBegun();
		report({ phase: "settings" });
		await initializeSettings();
		const [restored] = await Promise.allSettled([
			accountSteps.restoreSettings(),
			accountSteps.syncIntegrations(),
		]);
		if (isAbandoned) return;
		const hasSettings = restored.status === "fulfilled" && restored.value.pulled;
		if (!wasBegun && hasSettings) completeOnboarding(); // a new machine of somebody who knows the application
		report({ phase: "models" });
		hydrateFromLocalStorage();
	};

	const decide = () => {
		if (!input.isControlPanel) {
			if (!isOverlayWanted()) void bridge.hideWindow();
		} else if (!isOnboardingCompleted()) report({ showOnboarding: true });
		else {
			const needsReauth = decideReauth(input.auth);
			if (needsReauth !== undefined) report({ needsReauth });
		}
	};

	const run = async () => {
		report({ phase: "auth" });
		for (const key of ["authenticationSkipped", "skipAuth"]) localStorage.removeItem(key);
		await recogniseEarlierUser();
		if (input.auth.isSignedIn && !input.auth.isGracePeriodOnly) await restoreFromAccount();
		if (isAbandoned) return;
		decide();
		for (const step of catalogueSteps) {
			if (isAbandoned) return;
			await step().catch((error: unknown) =>
				logger.warn("A catalogue could not be refreshed", { error: errorMessage(error) }, "startup"),
			);
		}
		if (!isAbandoned) report({ phase: "ready" });
	};

	const guardedRun = async () => {
		try {
			const outcome = await Promise.race([run(), wait(limit).then(() => "late" as const)]);
			if (isAbandoned) return;
			if (outcome === "late") {
				logger.warn("Startup bootstrap timed out — continuing with local settings", {}, "startup");
				report({ timedOut: true });
				hydrateFromLocalStorage();
				decide();
			}
			const floor = input.isControlPanel ? MIN_SPLASH_MS : 0;
			const rest = floor - (performance.now() - startedAt);
			if (rest > 0) await wait(rest);
		} catch (error) {
			if (isAbandoned) return;
			report({ error: errorMessage(error) });
			hydrateFromLocalStorage();
		}
		if (!isAbandoned) report({ isReady: true });
	};
	void guardedRun();
	return () => {
		isAbandoned = true;
	};
}
