/*
 * Checks that switching speaker diarization off changes the shared hub object and reaches the tray
 * along with its menu.
 */
import { expect, test, vi } from "vitest";
import { meetingSettingsHandlers } from "./meetingSettingsHandlers.ts";

test("the wishes for calls reach the tray and stay for whoever comes later", () => {
	const trayManager = {
		setSpeakerDiarizationEnabled: vi.fn<(on: boolean) => void>(),
		updateTrayMenu: vi.fn<() => void>(),
	};
	// The handlers write into this very object, which is why the test can read the change from it
	// afterwards.
	const hub = {
		meetingDetectionEngine: { getPreferences: vi.fn<never>(), setPreferences: vi.fn<never>() },
		speakerDiarizationEnabled: true,
		activeMeetingSpeakerConfig: null,
		trayManager,
	};
	const handlers = meetingSettingsHandlers(hub);
	handlers.setSpeakerDiarizationEnabled({ enabled: false });
	expect(hub.speakerDiarizationEnabled).toBe(false);
	expect(trayManager.setSpeakerDiarizationEnabled).toHaveBeenCalledWith(false);
	expect(trayManager.updateTrayMenu).toHaveBeenCalled();
});
