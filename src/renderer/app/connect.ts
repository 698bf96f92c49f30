import { startMicDeviceSync } from "#renderer/dictation/capture/micDeviceSync.ts";
import { followDictationRecording } from "#renderer/dictation/dictationCaptureStore.ts";
import { noteFollowsTarget, targetFollowsNote } from "#renderer/notes/dictationNoteSync.ts";
import { noteFollowers } from "#renderer/notes/notesStore.ts";
import { clearApiKeyCache } from "#renderer/reasoning/apiKeys.ts";
import { neighbours } from "#renderer/settings/neighbours.ts";

/**
 * Subjects that would otherwise have to import each other meet here: who listens to whom, for every window. What only one
 * window has enters itself where that window's screen is loaded.
 */
export function connect(): void {
	Object.assign(noteFollowers, targetFollowsNote);
	neighbours.dictationNotes = noteFollowsTarget;
	neighbours.reasoning = { clearApiKeyCache };
	startMicDeviceSync();
	followDictationRecording();
}
