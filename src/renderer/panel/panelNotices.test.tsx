// @vitest-environment happy-dom
import type { ReactElement } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { setActiveNoteId } from "#renderer/notes/notesStore.ts";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { AppNotification } from "#types/notices.ts";
import type { NoteItem, TranscriptionJob } from "#types/store.ts";
import { listenForNotices } from "./panelNotices.tsx";

beforeEach(() => localStorage.clear());

function open(main: Partial<AppBridge> = {}) {
	const shown: ToastOptions[] = [];
	const openSettings = vi.fn<(section: string) => void>();
	const tell: { notification?: (value: AppNotification) => void; accessibility?: () => void } = {};
	// Stores the callback under its name, so that a test can fire the event after `open` has
	// returned.
	const keep =
		<K extends keyof typeof tell>(name: K) =>
		(callback: (typeof tell)[K]) => {
			tell[name] = callback;
			return () => {};
		};
	listenForNotices(
		standInBridge({
			onAppNotification: keep("notification"),
			onAccessibilityMissing: keep("accessibility"),
			...main,
		}),
		{
			// `push` returns the new length, so the toasts get the ids "1", "2" and so on.
			show: (notice) => `${shown.push(notice)}`,
			dismiss: () => {},
			openSummary: async () => {},
			openSettings,
		},
	);
	return { shown, openSettings, tell };
}
const summary = { kind: "brewComplete", noteId: 7, params: { action: "Decisions", note: "Monday" } } as const;

// The last column holds one boolean for each expected toast, telling whether it has a button. An
// empty list means no toast and, by its length, nothing in the stored list either.
test.each([
	["of another note", {}, [true]],
	["without a note", { noteId: null }, [false]],
	["of the open note", { noteId: 3 }, []],
	["that isn't one", { kind: "recordingStarted" }, []],
] as const)("a summary %s", (_case, change, canOpen) => {
	setActiveNoteId(3);
	const { shown, tell } = open();
	tell.notification?.({ ...summary, ...change });
	expect(shown.map(({ action }) => Boolean(action))).toEqual(canOpen);
	const kept = JSON.parse(localStorage.getItem("app-notifications") ?? "[]") as { description: string }[];
	expect(kept.map(({ description }) => description)).toEqual(
		canOpen.map(() => "Decisions finished for Monday"),
	);
});

test("words that a recording's note hasn't taken are offered to it, by its name, and can be taken back", async () => {
	// Taking the words hands this back, and the undo must pass the same object on.
	const former = { lines: [], isSummarised: true };
	const takeWordsIntoNote = vi.fn<AppBridge["takeWordsIntoNote"]>(async () => ({ success: true, former }));
	const job = { kind: "retranscribe", status: "completed", notice: "multi_speaker_range", note_id: 4 };
	const { shown } = open({
		onTranscriptionJobUpdated: (callback) => {
			// Fires during registration, so the job is being told before `listenForNotices` has
			// returned.
			callback({ ...job, transcription_id: 9 } as TranscriptionJob);
			return () => {};
		},
		getNote: async () => ({ title: "Interview" }) as NoteItem,
		takeWordsIntoNote,
	});
	await vi.waitFor(() => expect(shown[0]?.title).toBe("Note transcript left unchanged · Interview"));
	const button = shown[0]!.action as ReactElement<{ onClick(): void }>;
	button.props.onClick();
	await vi.waitFor(() => expect(shown).toHaveLength(2));
	// The second toast is the one of success. Its undo calls the bridge again for transcription 9,
	// now with `former`.
	shown[1]!.onUndo?.();
	expect(takeWordsIntoNote.mock.calls).toEqual([
		[9, undefined],
		[9, former],
	]);
});

test.each([
	["asks for it in the settings", {}, false, ["privacyData"]],
	["leaves it to the welcome after a move", {}, true, []],
	["asks nobody who went without it", { accessibilitySkipped: "true" }, false, []],
])("without accessibility the panel %s", async (_case, stored, justMigrated, sections) => {
	// Stored before the event fires, because the skip is looked up at that moment.
	Object.assign(localStorage, stored);
	const { openSettings, tell } = open({ getPostMigrationState: async () => ({ justMigrated }) });
	tell.accessibility?.();
	// The panel asks the bridge about the move before it opens anything. Without this turn of the
	// event loop, the rows that expect no section would pass before the answer was in.
	await new Promise((next) => setTimeout(next));
	expect(openSettings.mock.calls.flat()).toEqual(sections);
});

test("where keys can't be held, the command that changes it can be copied", () => {
	const { shown } = open({
		onLinuxPttPermissionDenied: (callback) => {
			callback();
			return () => {};
		},
	});
	expect(shown).toMatchObject([{ title: "Hold to Speak needs extra setup", variant: "destructive" }]);
	expect(shown[0]?.description).toContain(shown[0]?.command); // which is cut out of it
});
