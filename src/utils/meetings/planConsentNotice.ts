import type { ConsentNoticePlan } from "#types/notices.ts";

/**
 * Whether the recording notice offers a line to paste into the call, and which application it names.
 * When in doubt it offers, since somebody remote is being recorded; it names only what can't be the wrong call.
 */
export function planConsentNotice({
	systemAudioActive,
	detectedApps,
}: {
	systemAudioActive: boolean;
	detectedApps: readonly { appName?: string | null }[];
}): ConsentNoticePlan {
	if (systemAudioActive !== true) return { offer: false, appName: null, reason: "mic-only" };
	const names = new Set(detectedApps.map(({ appName }) => appName?.trim()).filter((name) => name));
	const [appName = null] = names;
	if (appName === null) return { offer: true, appName, reason: "no-app" };
	if (names.size > 1) return { offer: true, appName: null, reason: "ambiguous" };
	return { offer: true, appName, reason: "named" };
}
