/*
 * Starts real listeners on this computer and calls them with fetch, while a mock collects the
 * addresses they pass on.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type OAuthLoopback, startOAuthLoopback } from "./oauthLoopback.ts";

const open: OAuthLoopback[] = [];
const onCallback = vi.fn<(url: string) => void>();
/**
 * Port 0 lets the system pick a free one, so a test does not depend on a particular port.
 */
async function start(preferredPort = 0) {
	const loopback = await startOAuthLoopback({ protocol: "corvalen-dev", onCallback, preferredPort });
	open.push(loopback);
	return loopback;
}
afterEach(async () => {
	onCallback.mockReset();
	// Taking everything out with splice leaves the list empty, so no listener is closed twice.
	await Promise.all(open.splice(0).map((loopback) => loopback.close()));
});

test("a returning browser is thanked, and brings its code; anything else finds nothing", async () => {
	const { port } = await start();
	const ask = async (path: string, method = "GET") => {
		const response = await fetch(`http://127.0.0.1:${port}${path}`, { method });
		return `${response.status} ${(await response.text()).includes("Signed in")}`;
	};
	// An empty error is no refusal. The address passed on leaves it out and puts the code before
	// the state.
	expect(await ask("/?state=s&error=&code=abc")).toBe("200 true");
	expect(await ask("/?code=abc", "POST")).toBe("404 false");
	expect(await ask("/auth/callback?error=access_denied")).toBe("404 false");
	expect(onCallback.mock.calls).toEqual([["corvalen-dev://auth/callback?code=abc&state=s"]]);
	onCallback.mockImplementation(() => {
		throw new Error("no window");
	});
	expect(await ask("/?code=again")).toBe("200 true");
});

test("a port that is taken gives way to a free one", async () => {
	const first = await start();
	// The first listener still holds its port here, which forces the fallback.
	const second = await start(first.port);
	expect(second.port).not.toBe(first.port);
	expect(second.redirectUrl).toBe(`http://127.0.0.1:${second.port}/auth/callback`);
});
