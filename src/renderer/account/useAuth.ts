import { useEffect } from "react";
import type { AuthUser } from "#utils/account/authUser.ts";
import { useAccountState } from "./accountState.ts";
import { openAccount } from "./authProvider.ts";
import { isWithinGracePeriod } from "./signInTime.ts";

export interface AuthState {
	/** The check for a session has finished. */
	isLoaded: boolean;
	isSignedIn: boolean;
	/** Signed in only by the grace period after a sign-in: there is no session yet. */
	isGracePeriodOnly: boolean;
	user: AuthUser | null;
}

export function useAuth(): AuthState {
	const { isLoaded, user } = useAccountState();
	useEffect(openAccount, []);
	const isGracePeriodOnly = !user && isWithinGracePeriod();
	return { isLoaded, isSignedIn: user !== null || isGracePeriodOnly, isGracePeriodOnly, user };
}
