export interface AuthState {
	/** The check for a session has finished. */
	isLoaded: boolean;
	isSignedIn: boolean;
	/** Signed in only by the grace period after a sign-in: there is no session yet. */
	isGracePeriodOnly: boolean;
	user: { id?: string; email?: string } | null;
}

/** Without an address of the sign-in service nobody signs in, and no screen asks for it. */
export const HAS_HOSTED_SIGN_IN: boolean = false;

const signedOut: AuthState = { isLoaded: true, isSignedIn: false, isGracePeriodOnly: false, user: null };
export const useAuth = (): AuthState => signedOut;
