import { type ComponentType, lazy, Suspense } from "react";
import { isOnboardingCompleted } from "#renderer/account/onboardingState.ts";
import { Listening } from "#renderer/app/Listening.tsx";
import type { WindowMarker } from "#renderer/app/windowKind.ts";
import { useLiveCallRuns } from "#renderer/meetings/useLiveCall.ts";

/** Heavy screens are modules of their own, so that the overlay and the notices start without them. */
const loadControlPanel = () => import("#renderer/panel/ControlPanel.tsx");
const loadOnboarding = () => import("#renderer/onboarding/OnboardingFlow.tsx");

const DictationOverlay = lazy(() => import("#renderer/dictation/overlay/DictationOverlayApp.tsx"));

function Overlay() {
	const hasLiveTranscript = useLiveCallRuns();
	return (
		<Suspense>
			<DictationOverlay hasLiveTranscript={hasLiveTranscript} />
			<Listening />
		</Suspense>
	);
}

export const screens = {
	ControlPanel: lazy(loadControlPanel),
	Onboarding: lazy(loadOnboarding),
	ReauthGate: lazy(() => import("#renderer/start/ReauthGate.tsx")),
	Overlay,
};

/** Fetched while the splash is up. A failure shows when the screen is drawn. */
export function warmUp(): void {
	for (const load of isOnboardingCompleted() ? [loadControlPanel] : [loadOnboarding, loadControlPanel])
		load().catch(() => {});
}

/** What each marked window shows. One without a screen stays empty. */
export const markedScreens: Partial<Record<WindowMarker, ComponentType>> = {
	"meeting-notification": lazy(() => import("#renderer/notices/MeetingNotificationCard.tsx")),
	"update-notification": lazy(() => import("#renderer/notices/UpdateNotificationCard.tsx")),
	"recording-notice": lazy(() => import("#renderer/notices/RecordingNoticeCard.tsx")),
	"transcription-preview": lazy(() => import("#renderer/dictation/overlay/TranscriptionPreviewBubble.tsx")),
	"note-picker": lazy(() => import("#renderer/dictation/overlay/DictationNotePickerPopup.tsx")),
	"chat-popout": lazy(() => import("#renderer/chat/ChatPopout.tsx")),
	"model-wizard": lazy(() => import("#renderer/onboarding/modelSetup/ModelInstallWizard.tsx")),
};
