/*
 * Tells the window which platform it runs on and what that platform allows. Callers get a static
 * guess at once; a request to the main process later replaces it in a cache shared by the whole
 * window. The hook joins the two, starting from the cache and updating when the request settles.
 */
import { useEffect, useState } from "react";
import type { Platform, PlatformCapabilities } from "#types/platform.ts";
import { buildStaticPlatformCapabilities } from "#utils/app/staticCapabilities.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { bridge } from "./bridge.ts";
import { logger } from "./logger.ts";

const isPlatform = (name: string): name is Platform => ["darwin", "win32", "linux"].includes(name);
const warn = (message: string, details?: object) => logger.warn(message, details, "platform");

export function getPlatform(): Platform {
	// Typed as a plain string so that the name is checked at run time. An empty name goes on to
	// detection without a warning, an unknown one with it.
	const name: string = bridge.getPlatform();
	if (isPlatform(name)) return name;
	if (name) warn("Platform name not recognised, falling back to detection", { platform: name });
	const agent = navigator.userAgent.toLowerCase();
	if (agent.includes("mac")) return "darwin";
	if (agent.includes("win")) return "win32";
	if (!agent.includes("linux")) warn("Could not detect platform, defaulting to linux");
	return "linux";
}

// Once per window
let platform: Platform | undefined;
let capabilities: PlatformCapabilities | undefined;
let request: Promise<PlatformCapabilities> | null = null;

export const getCachedPlatform = (): Platform => {
	platform ??= getPlatform();
	return platform;
};
/** What the platform and desktop allow, without waiting: a guess until the main process has answered once. */
export const getCachedCapabilities = (): PlatformCapabilities => {
	capabilities ??= buildStaticPlatformCapabilities(getCachedPlatform());
	return capabilities;
};

/** One request at a time; a failed one puts the guess back. */
export function refreshPlatformCapabilities(): Promise<PlatformCapabilities> {
	// Calls made during a request share its promise. Clearing it afterwards lets the next call ask
	// anew.
	request ??= askCapabilities().finally(() => {
		request = null;
	});
	return request;
}
async function askCapabilities(): Promise<PlatformCapabilities> {
	const guess = buildStaticPlatformCapabilities(getCachedPlatform());
	try {
		const answer = await bridge.getPlatformCapabilities();
		// Writing to the shared cache means that later readers get the answer without asking. A
		// missing platform name is filled in from the guess.
		capabilities = { ...answer, platform: answer.platform || guess.platform };
	} catch (error) {
		warn("Failed to fetch platform capabilities from main process", { error: errorMessage(error) });
		capabilities = guess;
	}
	// Failures end here too, so the promise resolves either way and the hook's loading flag is
	// cleared.
	return capabilities;
}

export function usePlatformCapabilities() {
	// The function itself is passed, so React calls it for the first render only.
	const [known, setKnown] = useState(getCachedCapabilities);
	const [isLoading, setIsLoading] = useState(true);
	useEffect(() => {
		let isGone = false;
		void refreshPlatformCapabilities().then((answer) => {
			if (isGone) return;
			setKnown(answer);
			setIsLoading(false);
		});
		// An answer that comes after unmounting is ignored here, though the cache still keeps it.
		return () => {
			isGone = true;
		};
	}, []);
	return { capabilities: known, isLoading };
}
