/*
 * Starts from static values for the platform and overlays what can only be learned from the
 * running system: who holds the hotkeys, whether system audio can be granted, and whether paste
 * tools are there. The helpers in CapabilityNeeds are all optional, and an absent one leads to a
 * no or to the static value. Nothing is kept between calls.
 */
import type { HotkeyModeInfo } from "#types/hotkeys.ts";
import type { PasteToolsResult, PlatformCapabilities, SystemAudioAccessResult } from "#types/platform.ts";
import { buildStaticPlatformCapabilities, toPlatform } from "#utils/app/staticCapabilities.ts";

/** Whoever holds the hotkeys. What isn't there answers no. */
interface HotkeyHolders {
	windowManager?: {
		isUsingGnomeHotkeys(): boolean;
		isUsingHyprlandHotkeys(): boolean;
		isUsingKDEHotkeys(): boolean;
	} | null;
	linuxKeyManager?: { isAvailable(): boolean } | null;
}
export interface CapabilityNeeds extends HotkeyHolders {
	clipboardManager?: { checkPasteTools(): PasteToolsResult | Promise<PasteToolsResult> } | null;
	getSystemAudioAccess?: (() => Promise<SystemAudioAccessResult>) | null;
	linuxSession?: { isWayland: boolean } | null;
}

/**
 * Needs no waiting, unlike the full set of capabilities, which includes this result.
 */
export function getHotkeyModeInfo(
	{ windowManager, linuxKeyManager }: HotkeyHolders,
	platform: string = process.platform,
): HotkeyModeInfo {
	// Comparing with true turns the undefined of an absent manager into false.
	const isUsingGnome = windowManager?.isUsingGnomeHotkeys() === true;
	const isUsingHyprland = windowManager?.isUsingHyprlandHotkeys() === true;
	const isUsingKDE = windowManager?.isUsingKDEHotkeys() === true;
	// This alone doesn't rule out push-to-talk on Linux: GNOME with an available listener has
	// both.
	const isUsingNativeShortcut = isUsingGnome || isUsingHyprland || isUsingKDE;
	// A desktop's own shortcuts only tell of the press; on Linux a listener program hears the release.
	const supportsPushToTalk =
		platform === "linux" ? linuxKeyManager?.isAvailable() === true : !isUsingNativeShortcut;
	return { isUsingGnome, isUsingHyprland, isUsingKDE, isUsingNativeShortcut, supportsPushToTalk };
}

/** Asked anew each time: a paste tool may have been installed meanwhile. */
export async function buildPlatformCapabilities(
	needs: CapabilityNeeds,
	platform: string = process.platform,
): Promise<PlatformCapabilities> {
	const guess = buildStaticPlatformCapabilities(toPlatform(platform));
	const { showSystemAudioGrant, strategy } = await askSystemAudio(needs, guess);
	const isLinux = guess.platform === "linux";
	// Other systems aren't asked. Null, like the undefined of an absent manager, keeps the
	// diagnostics hidden below, since only an explicit `available: false` shows them.
	const pasteTools = isLinux ? await needs.clipboardManager?.checkPasteTools() : null;
	// The static values come first in each spread, so that the live answers replace them. Fields
	// that nobody asked about stay as guessed.
	return {
		...guess,
		hotkeys: { ...guess.hotkeys, ...getHotkeyModeInfo(needs, platform) },
		permissions: {
			...guess.permissions,
			showSystemAudioGrant,
			showPasteToolsDiagnostics: pasteTools?.available === false,
			showWaylandPasteSetup: isLinux && needs.linuxSession?.isWayland === true,
		},
		audio: { systemAudioStrategy: strategy },
	};
}

/**
 * Falls back to the static values as a pair, both without a function to ask and when it fails, so
 * an error here doesn't cost the caller the other capabilities.
 */
async function askSystemAudio({ getSystemAudioAccess }: CapabilityNeeds, guess: PlatformCapabilities) {
	const guessed = {
		showSystemAudioGrant: guess.permissions.showSystemAudioGrant,
		strategy: guess.audio.systemAudioStrategy,
	};
	if (!getSystemAudioAccess) return guessed;
	try {
		const { mode, supportsOnboardingGrant, strategy } = await getSystemAudioAccess();
		// A portal offers the grant only if it supports that during onboarding; mode "loopback"
		// never does. A missing strategy is filled from the static values, even when the grant
		// comes from the answer.
		return {
			showSystemAudioGrant: mode === "native" || (mode === "portal" && supportsOnboardingGrant === true),
			strategy: strategy || guessed.strategy,
		};
	} catch {
		return guessed;
	}
}
