/*
 * Adds the parts that act outside the application's own windows: updates, watching edited text,
 * learning corrections, media, key listeners and the actions of the hotkey slots. The listeners
 * for the Globe key, Windows and Linux are made without asking for the platform; making them is
 * separate from wiring them to dictation. Those that go on working are registered with a way to
 * stop.
 */
import { BundleMigration } from "#helpers/app/bundleMigration.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import { LinuxKeyManager } from "#helpers/hotkeys/listeners/linuxKeyManager.ts";
import { WindowsKeyManager } from "#helpers/hotkeys/listeners/windowsKeyManager.ts";
import { createSlotActions } from "#helpers/hotkeys/slotActions.ts";
import { CorrectionLearning } from "#helpers/insertion/correctionLearning.ts";
import { MediaPlayer } from "#helpers/insertion/media/mediaPlayer.ts";
import { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { meetingManagers } from "./meetingManagers.ts";

/** What works in other programs: keys, corrections, their music. And updates. */
export const keyManagers = meetingManagers
	.add("updateManager", ({ windowManager, trayManager }, { shell, running }) =>
		running.own(
			new UpdateManager({
				app: shell.app,
				windowManager,
				// Wrapped in a function so that the method keeps its tray manager.
				updateTrayMenu: () => trayManager.updateTrayMenu(),
			}),
			{ stop: (updates) => updates.cleanup() },
		),
	)
	.add("textEditMonitor", ({ windowManager }, { shell, running }) => {
		const monitor = new TextEditMonitor(shell.app);
		// The window manager was made long before the monitor and gets it here.
		windowManager.textEditMonitor = monitor;
		return running.own(monitor, { stop: () => monitor.stopMonitoring() });
	})
	.add("correctionLearning", (made, { running }) =>
		running.own(new CorrectionLearning({ ...made, ...made.broadcasting }), {
			stop: (learning) => learning.stop(),
		}),
	)
	.add("mediaPlayer", (_, { shell }) => new MediaPlayer(shell.app))
	.add("globeKeyManager", (_, { shell, running }) =>
		running.own(new GlobeKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("windowsKeyManager", (_, { shell, running }) =>
		running.own(new WindowsKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("linuxKeyManager", (_, { shell, running }) =>
		running.own(new LinuxKeyManager(shell.app), { stop: (keys) => keys.stop() }),
	)
	.add("slotActions", ({ hotkeyManager, windowManager, meetingDetectionEngine, runningRecordings }) => {
		// The record slot stops a recording only if a conversation is being recorded at this
		// moment.
		const isStop = (slot: string) => slot === "record" && runningRecordings.findConversation() !== undefined;
		// A forced update locks the slots, but a running recording can still be ended. While
		// locked, with a conversation running, record passes and agent does not; without one, both
		// are refused.
		const isLocked = (slot: string) => windowManager.isForceUpdateLocked() && !isStop(slot);
		return createSlotActions(hotkeyManager, isLocked, {
			agent: () => inBackground(debugLogger, "The chat pop-out", windowManager.toggleChatPopout()),
			meeting: () =>
				inBackground(debugLogger, "The meeting hotkey", meetingDetectionEngine.startManualMeeting()),
			record: () => {
				// Looked up again at the press, not remembered from the lock check. A conversation
				// that is found is stopped by its id; otherwise a new recording is queued.
				const running = runningRecordings.findConversation();
				if (running) runningRecordings.stop(running.id);
				else inBackground(debugLogger, "The recording hotkey", windowManager.queueNoteRecordingToggle());
			},
		});
	})
	.add("bundleMigration", (_, { shell }) => new BundleMigration(shell.app.dataPath));
