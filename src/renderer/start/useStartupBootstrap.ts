import { useEffect, useReducer } from "react";
import { isOnboardingCompleted } from "#renderer/account/onboardingState.ts";
import type { AuthState } from "#renderer/account/useAuth.ts";
import {
	type BootstrapState,
	decideReauth,
	initialBootstrapState,
	startBootstrap,
} from "./startBootstrap.ts";
import { accountSteps, catalogueSteps } from "./startupSteps.ts";

const REFRESH_MS = 30 * 60 * 1000;

/** The start of the control panel and of the overlay. Later runs, as after a sign-in, go on behind the open window. */
export function useStartupBootstrap(auth: AuthState, isControlPanel: boolean): BootstrapState {
	const [state, report] = useReducer(
		(current: BootstrapState, change: Partial<BootstrapState>) => ({ ...current, ...change }),
		initialBootstrapState,
	);
	const { isLoaded, isSignedIn, isGracePeriodOnly, user } = auth;
	const { isReady } = state;

	useEffect(() => {
		if (!isLoaded) return;
		return startBootstrap({ auth: { isSignedIn, isGracePeriodOnly, user }, isControlPanel }, report);
	}, [isLoaded, isSignedIn, isGracePeriodOnly, user, isControlPanel]);

	// Signing out brings the sign-in up at once.
	useEffect(() => {
		if (!isControlPanel || !isReady || !isLoaded || !isOnboardingCompleted()) return;
		const needsReauth = decideReauth({ isSignedIn, isGracePeriodOnly, user });
		if (needsReauth !== undefined) report({ needsReauth });
	}, [isControlPanel, isReady, isLoaded, isSignedIn, isGracePeriodOnly, user]);

	useEffect(() => {
		if (!isReady) return;
		const refresh = async () => {
			const hasSession = isSignedIn && !isGracePeriodOnly;
			const steps = hasSession ? [accountSteps.syncIntegrations, ...catalogueSteps] : catalogueSteps;
			for (const step of steps) await step().catch(() => {}); // the last known catalogue keeps serving
		};
		const timer = setInterval(() => void refresh(), REFRESH_MS);
		return () => clearInterval(timer);
	}, [isReady, isSignedIn, isGracePeriodOnly]);

	return state;
}
