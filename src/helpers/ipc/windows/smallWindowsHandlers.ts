/*
 * Shows and hides the note picker and the model wizard through the window manager, and keeps a
 * lock that names the one pipeline allowed to record. The lock lives in memory, in the closure of
 * one call, so all who share it must use the same handlers.
 */
import type { smallWindows } from "#bridge/contract/smallWindows.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";

/**
 * One object shared by all these answers, so it must not be changed.
 */
const done = { success: true } as const;

/** Note picker, model wizard and the lock between recordings. The dictation preview belongs to its speech session. */
export const smallWindowsHandlers = ({ windowManager }: { windowManager: WindowManager }) => {
	/** Who is recording. Only those who ask keep to it. */
	let activeRecordingPipeline: string | null = null;

	return {
		showDictationNotePicker: async (words, transcriptionId) => {
			await windowManager.showNotePickerWindow(words, transcriptionId);
			return done;
		},
		hideDictationNotePicker: () => {
			windowManager.hideNotePickerWindow();
			return done;
		},
		showModelWizard: async (options) => {
			await windowManager.showModelWizardWindow(options);
			return done;
		},
		hideModelWizard: () => {
			windowManager.hideModelWizardWindow();
			return done;
		},
		finishModelWizard: (result) => {
			windowManager.notifyModelWizardResult(result);
			windowManager.hideModelWizardWindow();
			return done;
		},

		acquireRecordingLock: (pipeline) => {
			const holder = activeRecordingPipeline;
			// The holder may ask again and succeeds. While "meeting" holds the lock, "note" is
			// refused and told the holder. Repeats are not counted, so one release frees it.
			if (holder && holder !== pipeline) return { success: false, holder };
			// An empty name succeeds on a free lock but stores null, so it holds nothing and
			// merely asks whether the lock is free.
			activeRecordingPipeline = pipeline || null;
			return done;
		},
		releaseRecordingLock: (pipeline) => {
			// A release by anyone but the holder leaves the lock alone, yet is answered with
			// success.
			if (activeRecordingPipeline === pipeline) activeRecordingPipeline = null;
			return done;
		},
	} satisfies Partial<HandlersOf<typeof smallWindows>>;
};
