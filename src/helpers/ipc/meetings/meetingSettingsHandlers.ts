/*
 * Takes the user's settings for meetings from the windows and puts them where the main process can
 * read them. Detection preferences go straight to the engine and come from there, while the
 * speaker settings are written onto the hub object itself. Whoever holds the same object sees the
 * new values, so the hub must be handed in as it is and not as a copy.
 */
import type { meetings } from "#bridge/contract/meetings.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import {
	type MeetingSpeakerConfig,
	readMeetingSpeakerConfig,
} from "#utils/transcript/meetingSpeakerConfig.ts";

interface MeetingSettingsNeeds {
	meetingDetectionEngine: Pick<MeetingDetectionEngine, "getPreferences" | "setPreferences">;
	speakerDiarizationEnabled: boolean;
	activeMeetingSpeakerConfig: MeetingSpeakerConfig | null;
	trayManager: Pick<TrayManager, "setSpeakerDiarizationEnabled" | "updateTrayMenu">;
}

/** What the windows say of the user's wishes for calls, at their start and at each change. */
export const meetingSettingsHandlers = (hub: MeetingSettingsNeeds) =>
	({
		meetingDetectionGetPreferences: () => ({
			success: true,
			preferences: hub.meetingDetectionEngine.getPreferences(),
		}),
		meetingDetectionSetPreferences: (preferences) => {
			hub.meetingDetectionEngine.setPreferences(preferences);
			return { success: true };
		},
		setSpeakerDiarizationEnabled: ({ enabled }) => {
			hub.speakerDiarizationEnabled = enabled !== false; // only a clear no switches it off
			// The tray gets the value as settled above, not the raw one, and has it before its
			// menu is updated.
			hub.trayManager.setSpeakerDiarizationEnabled(hub.speakerDiarizationEnabled);
			hub.trayManager.updateTrayMenu();
			return { success: true };
		},
		setMeetingSessionSpeakerConfig: (config) => {
			hub.activeMeetingSpeakerConfig = readMeetingSpeakerConfig(config);
			return { success: true };
		},
	}) satisfies Partial<HandlersOf<typeof meetings>>;
