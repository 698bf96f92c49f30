import { Suspense, useDeferredValue, useEffect, useState } from "react";
import { useAuth } from "#renderer/account/useAuth.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { LoadingScreen } from "#renderer/app/LoadingScreen.tsx";
import { screens, warmUp } from "#renderer/app/screens.tsx";
import { isControlPanel } from "#renderer/app/windowKind.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import { fetchNoteRecordingProviders } from "#renderer/settings/noteRecordingProviders.ts";
import { hydrateFromLocalStorage, reloadSecureApiKeys } from "#renderer/settings/sync.ts";
import { isOverlayWanted } from "./onboardingState.ts";
import { StartupSplash } from "./StartupSplash.tsx";
import { useStartupBootstrap } from "./useStartupBootstrap.ts";

const isPanel = isControlPanel(location);

/** The window without a marker: the control panel behind its splash, or the overlay, hidden until all is ready. */
export function MainWindowSwitch() {
	const { phase, isReady, timedOut } = useStartupBootstrap(useAuth(), isPanel);
	const [isSplashDone, setIsSplashDone] = useState(!isPanel);
	const isSplashUp = !isReady || !isSplashDone;
	const isSplashShown = useDeferredValue(isSplashUp); // until the panel can be drawn

	useEffect(() => {
		if (isPanel) {
			warmUp();
			void fetchNoteRecordingProviders();
		}
		// The wizard's other settings are in the shared storage; keys come from the main process only.
		return bridge.onModelWizardResult(({ skipped }) => {
			if (skipped) languageModelSkip.set(true);
			hydrateFromLocalStorage();
			void reloadSecureApiKeys();
		});
	}, []);

	useEffect(() => {
		if (isPanel) return;
		if (!isReady) void bridge.hideWindow();
		else if (isOverlayWanted() && localStorage.getItem("floatingIconAutoHide") !== "true") {
			void bridge.showDictationPanel();
		}
	}, [isReady]);

	if (!isPanel) return isSplashUp ? null : <screens.Overlay />;
	return (
		<Suspense fallback={<LoadingScreen />}>
			{isSplashShown ? (
				<StartupSplash phase={phase} timedOut={timedOut} onSequenceComplete={() => setIsSplashDone(true)} />
			) : (
				<>
					<screens.ControlPanel />
					<SplashEnd />
				</>
			)}
		</Suspense>
	);
}

/** Stands behind the panel, so that the panel listens when the main process hears of it and sends what has waited. */
function SplashEnd() {
	useEffect(() => {
		void bridge.splashSequenceFinished();
	}, []);
	return null;
}
