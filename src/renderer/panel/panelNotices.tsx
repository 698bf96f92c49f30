/*
 * Turns events of the bridge into toasts in the control panel, and one of them into a changed
 * setting. `listenForNotices` registers the listeners and joins their stop functions into the one
 * that it returns. Tellers that must first await the bridge run through `inBackground` under a
 * label, while the others show their toast at once. Buttons in the toasts lead back through the
 * panel that was passed in, to a summary or the settings, or through the bridge to take a
 * transcript into its note.
 */
import type { AppBridge } from "#bridge/appBridge.ts";
import { INPUT_GROUP_COMMAND } from "#config/pasteGuides.ts";
import { i18n } from "#renderer/app/i18n.ts";
import { logger } from "#renderer/app/logger.ts";
import { isAccessibilitySkipped } from "#renderer/dictation/permissionRules.ts";
import { getActiveNoteIdValue } from "#renderer/notes/notesStore.ts";
import { addNotification } from "#renderer/notices/notificationStore.ts";
import { downloadNotice, hasNoteKeptWords, transcriptionNotice } from "#renderer/notices/workNotices.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { AppNotification } from "#types/notices.ts";
import type { TranscriptionJob } from "#types/store.ts";
import type { RecordingWords } from "#types/transcript.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { settle } from "#utils/lib/settle.ts";

type NoticesBridge = Pick<
	AppBridge,
	| "onAppNotification"
	| "onAppNotificationPrefOff"
	| "onTranscriptionJobUpdated"
	| "onDownloadJobUpdated"
	| "onAccessibilityMissing"
	| "onLinuxPttPermissionDenied"
	| "onNoteFilesFailed"
	| "getPostMigrationState"
	| "getNote"
	| "takeWordsIntoNote"
>;
/**
 * The id that `show` returns is the one `dismiss` takes; the buttons below close their own toast
 * with it.
 */
interface Panel {
	show: (notice: ToastOptions) => string;
	dismiss: (id: string) => void;
	openSummary: (noteId: number, folderId: number | null) => Promise<void>;
	openSettings: (section: string) => void;
}

/** Tells in the control panel what has ended elsewhere. */
export function listenForNotices(main: NoticesBridge, panel: Panel): () => void {
	const showIfAny = (notice: ToastOptions | null) => notice && panel.show(notice);
	// `TELLERS` stands further down but is read only when a notification comes, and a kind whose
	// entry is null is passed over by the optional call.
	return joinStops([
		main.onAppNotification((notification) => TELLERS[notification.kind]?.(notification, panel)),
		main.onAppNotificationPrefOff(({ key }) => {
			// A notice about another key changes nothing here.
			if (key === "notifyRecordingStarted") getSettings().setNotifyRecordingStarted(false);
		}),
		main.onTranscriptionJobUpdated((job) =>
			inBackground(logger, "Telling of a transcription", () => tellOfTranscription(job, main, panel)),
		),
		main.onDownloadJobUpdated((_event, job) => showIfAny(downloadNotice(job))),
		main.onAccessibilityMissing(() =>
			inBackground(logger, "Asking for accessibility", () => askForAccessibility(main, panel)),
		),
		main.onNoteFilesFailed(({ path }) =>
			panel.show({
				title: i18n.t("settings.noteFiles.failed"),
				description: path,
				variant: "destructive",
				duration: 15_000,
				action: (
					<Button size="sm" onClick={() => panel.openSettings("general")}>
						{i18n.t("settings.noteFiles.changePath")}
					</Button>
				),
			}),
		),
		main.onLinuxPttPermissionDenied(() =>
			panel.show({
				title: i18n.t("settingsPage.general.hotkey.linuxPttPermissionTitle"),
				description: i18n.t("settingsPage.general.hotkey.linuxPttPermissionDescription"),
				command: INPUT_GROUP_COMMAND,
				variant: "destructive",
				duration: 15_000,
			}),
		),
	]);
}

/** Null: it has a window of its own. */
const TELLERS: Record<AppNotification["kind"], typeof tellOfSummary | null> = {
	brewComplete: tellOfSummary,
	recordingStarted: null,
};

function tellOfSummary({ noteId, folderId, params }: AppNotification, panel: Panel): void {
	// An id of 0 counts as no note, just like null. `Number` lets the strict comparison below work
	// for an id that arrives as text.
	const id = noteId ? Number(noteId) : null;
	// The null check matters when no note is open: the active id is then null too, and a summary
	// without a note would be dropped as if it were on screen.
	if (id !== null && id === getActiveNoteIdValue()) return;
	const title = i18n.t("notifications.brewComplete.title");
	const { action = "", note = "" } = params ?? {};
	const description = i18n.t("notifications.brewComplete.body", { action: `${action}`, note: `${note}` });
	// `told` gets its value only when `show` returns, so this handler may read it on a click but
	// not while the toast is being made.
	const open = (noteId: number) => () => {
		panel.dismiss(told);
		inBackground(logger, "Opening the summary", () => panel.openSummary(noteId, folderId ?? null));
	};
	const told = panel.show({
		title,
		description,
		action: id !== null && (
			<Button size="sm" onClick={open(id)}>
				{i18n.t("notes.brews.openSummary")}
			</Button>
		),
	});
	// The stored copy carries no button, and a summary of the open note never gets this far.
	addNotification({ type: "info", title, description });
}

/** Another note may be open by then. Its words can take the place of those that the recording's own note has kept. */
async function tellOfTranscription(job: TranscriptionJob, main: NoticesBridge, panel: Panel): Promise<void> {
	const { transcription_id: id, note_id: noteId } = job;
	// The button needs both: a note that kept its own words, and an id to take the others by.
	// `take` relies on this check where it asserts that `id` isn't null.
	const isKept = hasNoteKeptWords(job) && id !== null;
	// The title is fetched only for a job with a notice. If that fails, the notice is still told,
	// just without the name.
	const note = job.notice && noteId !== null ? await main.getNote(noteId).catch(() => null) : null;
	const notice = transcriptionNotice(job, note?.title);
	if (!notice) return;
	// Without `former` this takes the new words; with it, it puts the old ones back. Only the
	// first way ends in a toast with an undo, so a successful undo is silent and can't be undone
	// in turn. A failure is told either way.
	const take = async (former?: RecordingWords) => {
		const taken = await settle(main.takeWordsIntoNote(id!, former));
		if (!taken.success) panel.show({ title: notice.title, variant: "destructive" });
		else if (!former)
			panel.show({
				...transcriptionNotice({ ...job, notice: null }),
				duration: 15_000,
				onUndo: () => void take(taken.former),
			});
	};
	// When `isKept` is false, the spread adds nothing and the notice keeps its own duration and
	// action.
	const told = panel.show({
		...notice,
		...(isKept && {
			duration: 15_000,
			action: (
				<Button
					size="sm"
					onClick={() => {
						panel.dismiss(told);
						void take();
					}}
				>
					{i18n.t("notes.recordings.transcriptUnchanged.take")}
				</Button>
			),
		}),
	});
}

async function askForAccessibility(main: NoticesBridge, panel: Panel): Promise<void> {
	// The stored skip is checked first, so the bridge isn't asked in vain. A missing migration
	// state counts as no move.
	if (isAccessibilitySkipped() || (await main.getPostMigrationState())?.justMigrated) return; // asked for elsewhere
	panel.openSettings("privacyData");
	panel.show({
		title: i18n.t("controlPanel.accessibilityMissing.title"),
		description: i18n.t("controlPanel.accessibilityMissing.description"),
		duration: 10_000,
	});
}
