const KEY = "orvasi:lastSignInTime";
const GRACE_PERIOD_MS = 60_000;

export const recordSignIn = (): void => localStorage.setItem(KEY, String(Date.now()));
export const forgetSignIn = (): void => localStorage.removeItem(KEY);

/** Right after a sign-in people count as signed in, also while nothing is known of them yet. */
export function isWithinGracePeriod(): boolean {
	const stored = localStorage.getItem(KEY);
	if (stored === null) return false;
	const signedInAt = Number(stored);
	if (Number.isFinite(signedInAt) && signedInAt > 0) return Date.now() - signedInAt < GRACE_PERIOD_MS;
	forgetSignIn();
	return false;
}
