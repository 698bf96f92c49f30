import { isHostedAuthConfigured } from "#renderer/account/accountState.ts";
import { openAccount } from "#renderer/account/authProvider.ts";
import { settingsSyncService } from "#renderer/account/settingsSyncService.ts";
import { followLeaving } from "#renderer/account/startWindowsAnew.ts";
import { afterWord } from "#renderer/app/afterWord.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { keepSecondClicks } from "#renderer/app/secondClicks.ts";
import { textBeforeCaret } from "#renderer/app/textBeforeCaret.ts";
import { findWindowMarker, isControlPanel } from "#renderer/app/windowKind.ts";
import { startMicDeviceSync } from "#renderer/dictation/capture/micDeviceSync.ts";
import { noteFollowsTarget, targetFollowsNote } from "#renderer/notes/dictationNoteSync.ts";
import { noteFollowers } from "#renderer/notes/notesStore.ts";
import { clearApiKeyCache } from "#renderer/reasoning/apiKeys.ts";
import { neighbours } from "#renderer/settings/neighbours.ts";
import { accountSteps } from "#renderer/start/startupSteps.ts";
import { followRunningRecordings } from "#renderer/windows/runningRecordings.ts";

/**
 * Subjects that would otherwise have to import each other meet here: who listens to whom, for every window. What only one
 * window has enters itself where that window's screen is loaded.
 */
export function connect(): void {
	if (isControlPanel(location)) {
		Object.assign(noteFollowers, targetFollowsNote);
		neighbours.dictationNotes = noteFollowsTarget;
	}
	neighbours.reasoning = { clearApiKeyCache };
	if (isHostedAuthConfigured && !findWindowMarker(location.search)) connectAccount();
	if (isHostedAuthConfigured) followLeaving();
	startMicDeviceSync();
	keepSecondClicks();
	followRunningRecordings();
	bridge.answerTextBeforeCaret(textBeforeCaret);
	bridge.answerAfterWord(afterWord);
}

/** The two long-lived windows look after the account; the others come and go. */
function connectAccount(): void {
	openAccount();
	neighbours.accountBackup = settingsSyncService;
	accountSteps.restoreSettings = () => settingsSyncService.pullFromCloud();
}
