import { Suspense, useDeferredValue, useEffect, useState } from "react";
import {
	completeOnboarding,
	isOnboardingCompleted,
	isOverlayWanted,
} from "#renderer/account/onboardingState.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { isControlPanel } from "#renderer/app/windowKind.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import { useMeetingRecordingStore } from "#renderer/meetings/meetingRecordingStore.ts";
import { usePanelShortcuts } from "#renderer/panel/usePanelShortcuts.ts";
import { fetchNoteRecordingProviders } from "#renderer/settings/noteRecordingProviders.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { hydrateFromLocalStorage, reloadSecureApiKeys } from "#renderer/settings/sync.ts";
import { LoadingScreen } from "#renderer/start/LoadingScreen.tsx";
import { screens, warmUp } from "#renderer/start/screens.tsx";
import { announce } from "#renderer/ui/announce.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { whoHears } from "#utils/speech/whoHears.ts";
import { StartupSplash } from "./StartupSplash.tsx";
import { useStartupBootstrap } from "./useStartupBootstrap.ts";

/** Between two steps of a window that grows. */
const GROWN_MS = 60;

const isPanel = isControlPanel(location);

function showOverlay(): void {
	if (localStorage.getItem("floatingIconAutoHide") !== "true") void bridge.showDictationPanel();
}

/** The window without a marker: the control panel behind its splash, or the overlay, hidden until all is ready. */
export function MainWindowSwitch() {
	const { phase, isReady, timedOut, showOnboarding, needsReauth } = useStartupBootstrap(useAuth(), isPanel);
	const [isWelcomed, setIsWelcomed] = useState(false);
	const [isSplashDone, setIsSplashDone] = useState(!isPanel);
	const isSplashUp = !isReady || !isSplashDone;
	const isSplashShown = useDeferredValue(isSplashUp); // until the panel can be drawn
	// Who has pressed Ctrl+N writes on at once: the panel finds the request, and the letters, when it comes.
	usePanelShortcuts({ isLocked: !isPanel || !isSplashShown || !isOnboardingCompleted() });

	useEffect(() => {
		if (isPanel) {
			warmUp();
			// The account's cloud hears of nobody who is heard elsewhere.
			if (whoHears(getSettings()).route === "account") void fetchNoteRecordingProviders();
		}
		// The wizard's other settings are in the shared storage; keys come from the main process only.
		return bridge.onModelWizardResult(({ skipped }) => {
			if (skipped) languageModelSkip.set(true);
			hydrateFromLocalStorage();
			void reloadSecureApiKeys();
		});
	}, []);

	useEffect(() => {
		if (!isPanel) return;
		const endSplash = () => setIsSplashDone(true); // what is said until then would be lost
		return joinStops([
			bridge.onMeetingNoteNavigationPending(endSplash),
			bridge.onNoteRecordingTogglePending(endSplash),
		]);
	}, []);

	useEffect(() => {
		if (isPanel) return;
		if (!isReady) void bridge.hideWindow();
		else if (isOverlayWanted()) showOverlay();
	}, [isReady]);

	const endOnboarding = () => {
		completeOnboarding();
		showOverlay();
		setIsWelcomed(true);
	};
	// Whoever is recorded must see it, and be able to end it.
	const isRecording = useMeetingRecordingStore((state) => state.isAnnouncing || state.isRecording);
	const panel = needsReauth && !isRecording ? <screens.ReauthGate /> : <screens.ControlPanel />;

	if (!isPanel) return isSplashUp ? null : <screens.Overlay />;
	return (
		<Suspense fallback={<LoadingScreen />}>
			{isSplashShown ? (
				<StartupSplash phase={phase} timedOut={timedOut} onSequenceComplete={() => setIsSplashDone(true)} />
			) : (
				<>
					{showOnboarding && !isWelcomed ? <screens.Onboarding onComplete={endOnboarding} /> : panel}
					{isWelcomed && <Arrival />}
					<SplashEnd />
				</>
			)}
		</Suspense>
	);
}

/** The button that had the keyboard has gone. Said at its press, this came before "Loading…". */
function Arrival() {
	useEffect(() => announce(i18n.t("sidebar.notes")), []);
	return null;
}

/** The window grows once there is something to show, in several steps. Until then the panel would stand in a corner of it. */
function SplashEnd() {
	const [isGrown, setIsGrown] = useState(false);
	useEffect(() => {
		let timer: ReturnType<typeof setTimeout> | undefined;
		const settle = () => {
			clearTimeout(timer);
			timer = setTimeout(() => setIsGrown(true), GROWN_MS);
		};
		addEventListener("resize", settle);
		void bridge.splashSequenceFinished().then(settle, settle);
		return () => {
			removeEventListener("resize", settle);
			clearTimeout(timer);
		};
	}, []);
	return isGrown ? null : <div className="fixed inset-0 z-(--z-tooltip) bg-background" />;
}
