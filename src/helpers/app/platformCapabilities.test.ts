/*
 * Builds the capabilities from small fakes for one system after another and compares only the
 * fields that a case names, since toMatchObject ignores the rest. What a case leaves out of its
 * needs is absent for the code as well, which is how the fallbacks are reached.
 */
import { expect, test } from "vitest";
import type { PasteToolsResult, SystemAudioAccessResult } from "#types/platform.ts";
import { buildPlatformCapabilities, type CapabilityNeeds } from "./platformCapabilities.ts";

/**
 * Any other name, such as the empty one, answers no to all three questions.
 */
const desktop = (name: string) => ({
	isUsingGnomeHotkeys: () => name === "gnome",
	isUsingHyprlandHotkeys: () => name === "hyprland",
	isUsingKDEHotkeys: () => name === "kde",
});
/**
 * Begins with a refusal; each case overrides only what it is about.
 */
const audio = (access: Partial<SystemAudioAccessResult>) => async () =>
	({ granted: false, status: "unknown", mode: "unsupported", ...access }) as SystemAudioAccessResult;
/**
 * Only `available` decides anything in these cases; the other fields fill the type.
 */
const pasteTools = (available: boolean) => ({
	checkPasteTools: async (): Promise<PasteToolsResult> => ({
		platform: "linux",
		available,
		method: null,
		requiresPermission: false,
		tools: [],
	}),
});

// Each row holds a title, the platform, the needs and the expected part. Windows has push-to-talk
// without any key listener, because no desktop shortcuts are in use; Linux without a listener
// doesn't. When the question about system audio rejects, the static values for macOS remain. The
// portal case names no strategy, so "browser-portal" comes from the static values too. An unknown
// system is treated as Linux.
test.each<[string, string, CapabilityNeeds, object]>([
	[
		"GNOME with a key listener",
		"linux",
		{ windowManager: desktop("gnome"), linuxKeyManager: { isAvailable: () => true } },
		{ hotkeys: { isUsingGnome: true, isUsingNativeShortcut: true, supportsPushToTalk: true } },
	],
	["Linux without one", "linux", { windowManager: desktop("") }, { hotkeys: { supportsPushToTalk: false } }],
	[
		"Windows",
		"win32",
		{ getSystemAudioAccess: audio({ mode: "loopback", strategy: "loopback" }) },
		{
			hotkeys: { supportsPushToTalk: true },
			permissions: { showMicPrivacyButton: true, showSystemAudioGrant: false },
			audio: { systemAudioStrategy: "loopback" },
		},
	],
	[
		"macOS without an answer",
		"darwin",
		{ getSystemAudioAccess: () => Promise.reject(new Error("no")) },
		{ permissions: { showSystemAudioGrant: true }, audio: { systemAudioStrategy: "native" } },
	],
	[
		"macOS that can't record its own audio",
		"darwin",
		{ getSystemAudioAccess: audio({ strategy: "unsupported" }) },
		{ permissions: { showSystemAudioGrant: false }, audio: { systemAudioStrategy: "unsupported" } },
	],
	[
		"a portal that remembers the grant",
		"linux",
		{ getSystemAudioAccess: audio({ mode: "portal", supportsOnboardingGrant: true }) },
		{ permissions: { showSystemAudioGrant: true }, audio: { systemAudioStrategy: "browser-portal" } },
	],
	[
		"missing paste tools under Wayland",
		"linux",
		{ clipboardManager: pasteTools(false), linuxSession: { isWayland: true } },
		{ permissions: { showPasteToolsDiagnostics: true, showWaylandPasteSetup: true } },
	],
	[
		"X11 with all tools",
		"linux",
		{ clipboardManager: pasteTools(true), linuxSession: { isWayland: false } },
		{ permissions: { showPasteToolsDiagnostics: false, showWaylandPasteSetup: false } },
	],
	[
		"an unknown system",
		"freebsd",
		{},
		{ platform: "linux", ui: { showInFolderKey: "linux", primaryModifier: "ctrl" } },
	],
])("%s", async (_case, platform, needs, expected) => {
	// The platform is passed in, so every row gives the same result on any computer.
	expect(await buildPlatformCapabilities(needs, platform)).toMatchObject(expected);
});
