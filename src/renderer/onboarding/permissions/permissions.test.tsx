// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { PasteToolsResult, Platform, SystemAudioAccessResult } from "#types/platform.ts";
import { buildStaticPlatformCapabilities } from "#utils/app/staticCapabilities.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * One mock for the whole file. The reset before each test also drops a refusal that was queued but
 * not used; after it, requests get a stream without tracks, so there is nothing to stop.
 */
const getUserMedia = vi.fn<() => Promise<unknown>>();
let root: Root;
beforeEach(() => {
	localStorage.clear();
	Object.assign(navigator, { mediaDevices: { getUserMedia } });
	getUserMedia.mockReset().mockResolvedValue({ getTracks: () => [] });
});
// One test replaces the timers, and the others need the real ones back even if it fails.
afterEach(() => {
	act(() => root.unmount());
	vi.useRealTimers();
});

/**
 * A result in which pasting works; `found` is spread last and overrides it.
 */
const pasteTools = (platform: Platform, found: Partial<PasteToolsResult> = {}): PasteToolsResult => ({
	platform,
	available: true,
	method: null,
	requiresPermission: false,
	tools: [],
	...found,
});
/** The list on a platform, with what the main process answers there. */
async function open(platform: Platform, members: Partial<AppBridge> = {}) {
	// By default the microphone and accessibility are both refused, so their cards start with a
	// button. A test's own members come last and replace these answers.
	await openTestWindow({
		getPlatform: () => platform,
		checkPasteTools: async () => pasteTools(platform),
		checkMicrophoneAccess: async () => ({ granted: false, status: "denied" }),
		checkAccessibilityPermission: async () => false,
		...members,
	});
	const { PermissionList } = await import("./PermissionList.tsx");
	const { usePermissions } = await import("./usePermissions.ts");
	const { useSystemAudioPermission } = await import("./useSystemAudioPermission.ts");
	const showAlertDialog = vi.fn<Parameters<typeof usePermissions>[0]>();
	// The hooks can run only inside a component, so this one joins them to the list as a real
	// screen would.
	const Screen = () => (
		<PermissionList permissions={usePermissions(showAlertDialog)} systemAudio={useSystemAudioPermission()} />
	);
	// The element is never put into the document, so everything is looked up from it. Clicks still
	// arrive, because React listens on the root's container.
	const place = document.createElement("div");
	root = createRoot(place);
	await act(async () => root.render(<Screen />));
	const buttons = () => [...place.querySelectorAll("button")];
	return {
		place,
		showAlertDialog,
		// Finds the titles by the class that a permission card has on its outer element.
		titles: () => [...place.querySelectorAll(".setting b")].map(({ textContent }) => textContent),
		labels: () => buttons().map(({ textContent }) => textContent),
		// Several cards share the label "Grant Access", so `index` chooses among them from the
		// top. Without such a button nothing is pressed and nothing fails, which the test of the
		// computer's sound relies on.
		press: (name: string, index = 0) =>
			act(async () =>
				buttons()
					.filter(({ textContent }) => textContent === name)
					[index]?.click(),
			),
	};
}

test.each([
	["darwin", ["Microphone", "Accessibility", "System Audio"]],
	["win32", ["Microphone"]],
	["linux", ["Microphone"]],
] as const)("%s is asked for what it can refuse", async (platform, titles) => {
	expect((await open(platform)).titles()).toEqual(titles);
});

// Goes from a refusal, through settings that can't be opened, to a second request that succeeds
// and clears both the banner and the buttons.
test("a refused microphone is explained, with the way to the system's settings, until it opens", async () => {
	const openSoundInputSettings = async () => ({ success: false as const, error: "Use pavucontrol." });
	const { place, labels, press, showAlertDialog } = await open("linux", { openSoundInputSettings });
	// Rejects once; the second "Grant Access" gets the stream set up before the test.
	getUserMedia.mockRejectedValueOnce(new DOMException("", "NotAllowedError"));
	await press("Grant Access");
	const description = "Permission was denied. Open your system privacy settings and allow Corvalen.";
	expect(showAlertDialog).toHaveBeenLastCalledWith({ title: "Microphone Permission Required", description });
	expect(place.querySelector(".banner")?.textContent).toContain(description);
	// No button for privacy settings, since this is Linux.
	expect(labels()).toEqual(["Grant Access", "Sound"]);
	await press("Sound");
	expect(showAlertDialog).toHaveBeenLastCalledWith({
		title: "Sound Settings",
		description: "Use pavucontrol.",
	});
	await press("Grant Access");
	expect([labels(), place.querySelector(".banner"), localStorage.getItem("micPermissionGranted")]).toEqual([
		[],
		null,
		"true",
	]);
});

test("macOS tells what is granted now, and accessibility that doesn't come gets a hint after ten seconds", async () => {
	// Has to come before the list is drawn, or the hooks would start real timers that `wait` can't
	// move.
	vi.useFakeTimers();
	// A remembered grant that the system's answer "denied" must overwrite.
	localStorage.setItem("micPermissionGranted", "true");
	let isTrusted = false;
	const { place, labels } = await open("darwin", { checkAccessibilityPermission: async () => isTrusted });
	const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
	const hasHint = () => place.textContent.includes("switch Corvalen’s toggle off and back on");
	expect(localStorage.getItem("micPermissionGranted")).toBe("false");
	// One millisecond short of ten seconds there is no hint yet, and the three buttons are those
	// of the microphone, accessibility and the system's sound.
	await wait(9999);
	expect([labels().length, hasHint()]).toEqual([3, false]);
	await wait(1);
	expect(hasHint()).toBe(true);
	isTrusted = true;
	// The grant is noticed without a press, within two seconds. Its button and hint go, which
	// leaves two buttons.
	await wait(2000);
	expect([labels().length, hasHint()]).toEqual([2, false]);
});

test.each([
	["asked for", { mode: "portal", supportsOnboardingGrant: true }, true],
	["left to the recording's start", { mode: "portal" }, false],
	["there already", { mode: "loopback", granted: true }, false],
] as const)("the computer's sound is %s", async (_case, known, isRequested) => {
	// `known` is spread last, so the third case starts as granted.
	const access = { granted: false, status: "unknown", ...known } as SystemAudioAccessResult;
	const requestSystemAudioAccess = vi.fn<() => Promise<SystemAudioAccessResult>>(async () => ({
		...access,
		granted: true,
	}));
	// Linux doesn't show the card for the system's sound by itself, as the test of the titles
	// shows, so it is switched on here.
	const capabilities = buildStaticPlatformCapabilities("linux");
	capabilities.permissions.showSystemAudioGrant = true;
	const { labels, press } = await open("linux", {
		getPlatformCapabilities: async () => capabilities,
		checkSystemAudioAccess: async () => access,
		requestSystemAudioAccess,
	});
	// Index 1 is the second card, as the microphone comes first. Where the sound is granted
	// already there is no second button, and the press does nothing.
	await press("Grant Access", 1);
	expect(requestSystemAudioAccess).toHaveBeenCalledTimes(isRequested ? 1 : 0);
	// The microphone's button stays in all cases. The sound's own goes when it was granted from
	// the start or by the request, which leaves 1; in portal mode without
	// `supportsOnboardingGrant` both remain, which makes 2.
	expect(labels()).toHaveLength("granted" in known || isRequested ? 1 : 2);
});

// The expected texts run across elements: `textContent` joins them without a space, hence
// "PastingFor".
test.each([
	[
		"X11",
		{ available: false, recommendedInstall: "xdotool" },
		"Optional: Enable Automatic PastingFor automatic text pasting, install xdotool:# Debian / Ubuntu / Mint",
	],
	[
		"Wayland",
		{ available: false, recommendedInstall: "wtype", isWayland: true },
		"sudo pacman -S wtype\nNote: For XWayland apps, xdotool also works.Without this tool",
	],
	["nothing to install", { available: false, isWayland: true }, "Clipboard Mode on Wayland"],
	["a tool", { method: "xtest" }, "Using built-in (XTest) for automatic text pasting"],
	[
		"half a tool",
		{ method: "xdotool", isWayland: true },
		"Using xdotool automatic pasting works for XWayland apps only",
	],
])("how text is pasted on Linux: %s", async (_case, found, text) => {
	// No platform is given, because the card goes by the one in the result.
	await openTestWindow();
	const { PasteToolsInfoCard } = await import("./PasteToolsInfoCard.tsx");
	const place = document.createElement("div");
	root = createRoot(place);
	const card = (
		<PasteToolsInfoCard pasteToolsInfo={pasteTools("linux", found)} isChecking={false} onCheck={() => {}} />
	);
	await act(async () => root.render(card));
	expect(place.textContent).toContain(text);
});
