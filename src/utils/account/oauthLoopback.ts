/** The address of this computer that a browser can return a sign-in to, where the system can't hand over our own scheme. */
export const LOOPBACK_HOST = "127.0.0.1";
/** Known to the sign-in service. */
export const PREFERRED_PORT = 3000;
const CALLBACK_PATH = "/auth/callback";

/** Such a program is registered for no scheme of ours. */
const STOCK_EXECUTABLE = /(?:^|[/\\])node(?:\.exe)?$/;

interface RunningAs {
	packaged?: boolean;
	defaultApp?: boolean;
	execPath?: string;
}
export function shouldUseLoopbackRedirect({ packaged, defaultApp, execPath = "" }: RunningAs = {}): boolean {
	return !packaged && (defaultApp === true || STOCK_EXECUTABLE.test(execPath.toLowerCase()));
}

export const buildLoopbackRedirectUrl = (port: number): string =>
	`http://${LOOPBACK_HOST}:${port}${CALLBACK_PATH}`;

/** What our own scheme would have brought. Null for any other visit: only a sign-in carries a code, on whatever path. */
export function parseLoopbackCallback(
	target: string | undefined,
	scheme: string,
): { code: string; callbackUrl: string } | null {
	const base = `http://${LOOPBACK_HOST}`;
	if (!target || !URL.canParse(target, base)) return null;
	const { searchParams } = new URL(target, base);
	const code = searchParams.get("code");
	if (!code) return null;
	const query = new URLSearchParams({ code });
	for (const name of ["error", "error_description", "state"]) {
		const value = searchParams.get(name);
		if (value) query.set(name, value);
	}
	return { code, callbackUrl: `${scheme}://auth/callback?${query.toString()}` };
}
