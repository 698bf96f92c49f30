import { type ComponentType, lazy, Suspense } from "react";
import { Listening } from "./Listening.tsx";
import type { WindowMarker } from "./windowKind.ts";

/** Heavy screens are modules of their own, so that the overlay and the notices start without them. */
const loadControlPanel = () => import("#renderer/panel/ControlPanel.tsx");

const DictationOverlay = lazy(() => import("#renderer/dictation/overlay/DictationOverlayApp.tsx"));

export const screens = {
	ControlPanel: lazy(loadControlPanel),
	Overlay: () => (
		<Suspense>
			<DictationOverlay />
			<Listening />
		</Suspense>
	),
};

/** Fetched while the splash is up. A failure shows when the screen is drawn. */
export const warmUp = (): void => void loadControlPanel().catch(() => {});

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
