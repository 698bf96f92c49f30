/*
 * Keeps the microphone and accessibility grants in local storage and offers the requests that
 * change them. On macOS useMacGrants replaces both stored answers when the component mounts, then
 * polls accessibility until it is granted. On the other platforms a successful request sets them,
 * and the paste tool check may set accessibility too. What goes wrong in a request or in opening a
 * settings page reaches the user through the showAlertDialog that the caller hands in, so the
 * caller has to render that dialog.
 */
import { useCallback, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import type { AlertDialogState } from "#renderer/ui/useDialogs.ts";
import { useLocalStorage } from "#renderer/ui/useLocalStorage.ts";
import type { PasteToolsResult } from "#types/platform.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { describeMicError } from "#utils/onboarding/describeMicError.ts";

/**
 * String writes "true" or "false"; any other stored text reads as false.
 */
const FLAG = { serialize: String, deserialize: (stored: string) => stored === "true" };
const POLL_MS = 2000;
/** Polls without the grant after which waiting alone won't help. */
const PATIENCE = 5;
/**
 * Prefix of the translation keys below.
 */
const texts = "hooks.permissions";
/**
 * The keys also end the translation key settingsTitles, so a new page needs a title there as well
 * as its failure text.
 */
const PAGES = {
	microphone: { open: () => bridge.openMicrophoneSettings(), failure: "unableToOpenMicrophone" },
	sound: { open: () => bridge.openSoundInputSettings(), failure: "unableToOpenSound" },
	accessibility: { open: () => bridge.openAccessibilitySettings(), failure: "unableToOpenAccessibility" },
} as const;

/**
 * The user or a policy said no. Other errors, NotFoundError for instance, mean that the microphone
 * itself can't be used.
 */
const isRefusal = (error: unknown): boolean =>
	error instanceof DOMException && ["NotAllowedError", "SecurityError"].includes(error.name);

type ShowAlertDialog = (message: Omit<AlertDialogState, "open">) => void;
export type Permissions = ReturnType<typeof usePermissions>;

/** What the system lets this application do. Only macOS tells that by itself; elsewhere the last answer is remembered. */
export function usePermissions(showAlertDialog: ShowAlertDialog) {
	const { t } = useTranslation();
	const platform = getCachedPlatform();
	const [micPermissionGranted, setMicPermissionGranted] = useLocalStorage(
		"micPermissionGranted",
		false,
		FLAG,
	);
	const [accessibilityPermissionGranted, setAccessibilityPermissionGranted] = useLocalStorage(
		"accessibilityPermissionGranted",
		false,
		FLAG,
	);
	const [micPermissionError, setMicPermissionError] = useState<string | null>(null);
	const [isMicUnusable, setIsMicUnusable] = useState(false);
	// Gets the setters of the state above, so what the system answers lands in the same stored
	// flags that the requests write.
	const accessibilityTroubleshooting = useMacGrants(
		accessibilityPermissionGranted,
		setMicPermissionGranted,
		setAccessibilityPermissionGranted,
	);

	const [pasteToolsInfo, setPasteToolsInfo] = useState<PasteToolsResult | null>(null);
	const [isCheckingPasteTools, setIsCheckingPasteTools] = useState(false);
	// Memoised because the effect below depends on it: a new function at every render would start
	// the check again each time.
	const checkPasteToolsAvailability = useCallback(async (): Promise<PasteToolsResult | null> => {
		setIsCheckingPasteTools(true);
		try {
			const info = await bridge.checkPasteTools();
			setPasteToolsInfo(info);
			// Only ever raises the flag. On Linux without a tool the former answer stays, and on
			// macOS the grant is left to useMacGrants.
			const isReady = info.platform === "win32" || (info.platform === "linux" && info.available);
			if (isReady) setAccessibilityPermissionGranted(true);
			return info;
		} catch (error) {
			logger.error("Failed to check paste tools:", error);
			// The failure is logged, not thrown; pasteToolsInfo keeps what the last successful
			// check found.
			return null;
		} finally {
			setIsCheckingPasteTools(false);
		}
	}, [setAccessibilityPermissionGranted]);
	useEffect(
		() => inBackground(logger, "Looking for paste tools", checkPasteToolsAvailability),
		[checkPasteToolsAvailability],
	);

	const refuse = (title: "microphoneUnavailable" | "microphonePermissionRequired", description: string) => {
		setMicPermissionError(description);
		showAlertDialog({ title: t(`${texts}.titles.${title}`), description });
	};
	const requestMicPermission = async () => {
		// The types promise mediaDevices, but browsers leave it out in an insecure context, hence
		// Partial.
		const { mediaDevices } = navigator as Partial<Navigator>;
		setIsMicUnusable(!mediaDevices);
		if (!mediaDevices) return refuse("microphoneUnavailable", t(`${texts}.micUnavailable`));
		// Clears the message of an earlier attempt before the new one starts.
		setMicPermissionError(null);
		try {
			// Makes macOS ask; what counts is whether the microphone opens then.
			await bridge.requestMicrophoneAccess().catch(() => {});
			const stream = await mediaDevices.getUserMedia({ audio: true });
			// The stream was opened just as proof; without stopping its tracks the microphone
			// would stay in use.
			for (const track of stream.getTracks()) track.stop();
			setMicPermissionGranted(true);
		} catch (error) {
			logger.error("Microphone permission denied:", error);
			const isRefused = isRefusal(error);
			// NotAllowedError gives false, since the user can still allow it; NotFoundError gives
			// true.
			setIsMicUnusable(!isRefused);
			refuse(
				isRefused ? "microphonePermissionRequired" : "microphoneUnavailable",
				describeMicError(error, t, platform),
			);
		}
	};

	const openSettings = async (page: keyof typeof PAGES) => {
		const { open, failure } = PAGES[page];
		const say = (description: string) =>
			showAlertDialog({ title: t(`${texts}.settingsTitles.${page}`), description });
		try {
			const answer = await open();
			// Two ways to fail: an answer without success brings its own text, while a call that
			// throws gets the translated one of the page.
			if (!answer.success) say(answer.error);
		} catch (error) {
			logger.error(`Failed to open ${page} settings:`, error);
			say(t(`${texts}.settingsErrors.${failure}`));
		}
	};
	const requestAccessibilityPermission = async () => {
		if (platform === "darwin") {
			// A check that fails counts as not granted, so the settings page opens and the flag
			// below stays untouched. Once the user allows it there, the polling in useMacGrants
			// picks it up.
			const isGranted = await bridge.checkAccessibilityPermission(true).catch(() => false);
			if (!isGranted) return openSettings("accessibility");
		}
		// Awaited so that pasteToolsInfo is fresh before the flag changes; its result doesn't
		// decide anything here.
		if (platform === "linux") await checkPasteToolsAvailability();
		setAccessibilityPermissionGranted(true); // pasting is optional on Linux, and needs no permission on Windows
	};

	return {
		micPermissionGranted,
		accessibilityPermissionGranted,
		/** Of the last request that failed. */
		micPermissionError,
		/** There is none, or it is broken or busy: nothing that the user could allow would help. */
		isMicUnusable,
		pasteToolsInfo,
		isCheckingPasteTools,
		accessibilityTroubleshooting,
		requestMicPermission,
		requestAccessibilityPermission,
		checkPasteToolsAvailability,
		openMicPrivacySettings: () => openSettings("microphone"),
		openSoundInputSettings: () => openSettings("sound"),
	};
}

/** Follows what was granted in the system's settings. Answers whether accessibility has been missing for long. */
function useMacGrants(
	hasAccessibility: boolean,
	setMicrophone: (isGranted: boolean) => void,
	setAccessibility: (isGranted: boolean) => void,
): boolean {
	const isMac = getCachedPlatform() === "darwin";
	const [refusals, setRefusals] = useState(0);
	// Writes false as well as true, so a grant that was withdrawn while the application was closed
	// doesn't survive in storage. A false for accessibility also starts the polling below.
	useEffect(() => {
		if (!isMac) return;
		inBackground(logger, "Checking the microphone's permission", async () =>
			setMicrophone((await bridge.checkMicrophoneAccess()).granted),
		);
		inBackground(logger, "Checking the accessibility permission", async () =>
			setAccessibility(await bridge.checkAccessibilityPermission(true)),
		);
	}, [isMac, setMicrophone, setAccessibility]);
	useEffect(() => {
		// Granting flips hasAccessibility, which reruns this effect: the cleanup ends the timer
		// and this line keeps a new one from starting.
		if (!isMac || hasAccessibility) return;
		const look = async () => {
			const isGranted = await bridge.checkAccessibilityPermission(true);
			// Counts from the latest value, as look lives on over many renders. A check that
			// throws isn't counted.
			setRefusals((count) => (isGranted ? 0 : count + 1));
			if (isGranted) setAccessibility(true);
		};
		const timer = setInterval(
			() => inBackground(logger, "Checking the accessibility permission", look),
			POLL_MS,
		);
		return () => clearInterval(timer);
	}, [isMac, hasAccessibility, setAccessibility]);
	// With a look every 2000 ms the fifth refusal comes after about 10 seconds. The first
	// condition matters when the grant came by another way than look, which leaves the count
	// standing.
	return !hasAccessibility && refusals >= PATIENCE;
}
