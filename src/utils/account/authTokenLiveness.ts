/** What the access token says of itself. The signature is the server's to check. */
export function readTokenClaims(token: unknown): Record<string, unknown> | null {
	const payload = typeof token === "string" ? token.split(".")[1] : undefined;
	if (!payload) return null;
	try {
		const bytes = Uint8Array.from(atob(payload.replaceAll("-", "+").replaceAll("_", "/")), (character) =>
			character.charCodeAt(0),
		);
		const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
		return typeof claims === "object" ? (claims as Record<string, unknown> | null) : null;
	} catch {
		return null;
	}
}

/** Whoever can't prove that the session still runs counts as signed out. */
export function isTokenLive(token: unknown, now = Date.now()): boolean {
	const expiresAt = Number(readTokenClaims(token)?.exp);
	return Number.isFinite(expiresAt) && expiresAt > 0 && expiresAt * 1000 > now;
}

/**
 * The same of what windows keep of a sign-in: there they have noted when its token ends by this computer's clock, which may
 * be hours away from the service's.
 */
export function isSessionLive(session: string | null, now = Date.now()): boolean {
	try {
		const { expires_at } = Object(JSON.parse(session ?? "null")) as { expires_at?: unknown };
		return Number(expires_at) * 1000 > now;
	} catch {
		return false;
	}
}
