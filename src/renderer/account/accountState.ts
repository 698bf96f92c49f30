import { create } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { type AuthUser, isSameUser } from "#utils/account/authUser.ts";
import { isWithinGracePeriod } from "./signInTime.ts";

const { authUrl, authKey } = bridge.getBuildSettings();
/** The service that people sign in to. Without its address or key nobody does, and no screen asks for it. */
export const hostedAuth = { url: authUrl.replace(/\/+$/, ""), key: authKey };
export const isHostedAuthConfigured: boolean = hostedAuth.url !== "" && hostedAuth.key !== "";

interface AccountState {
	/** What this computer has stored of a session was looked at. */
	isLoaded: boolean;
	user: AuthUser | null;
	/** The browser came back, but the service didn't sign anybody in. */
	hasSignInFailed: boolean;
}
/** Who is signed in, as this window knows it. */
export const useAccountState = create<AccountState>(() => ({
	isLoaded: !isHostedAuthConfigured,
	user: null,
	hasSignInFailed: false,
}));

/** An equal user stays the same object: each new one would begin the window's start again. */
export function setUser(found: AuthUser | null): void {
	const { user, isLoaded } = useAccountState.getState();
	if (!isLoaded || !isSameUser(user, found)) useAccountState.setState({ isLoaded: true, user: found });
	if (!found && isWithinGracePeriod()) return;
	if (getSettings().isSignedIn === Boolean(found)) return;
	logger.debug(`Auth state sync - signed ${found ? "in" : "out"}`, undefined, "auth");
	getSettings().setIsSignedIn(Boolean(found));
}
