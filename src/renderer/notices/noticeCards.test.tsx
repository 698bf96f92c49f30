// @vitest-environment happy-dom
import "#renderer/app/i18n.ts";
import { act, type ComponentType } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { RecordingNoticeData, UpdateNotificationData } from "#types/notices.ts";
import type { NoteItem } from "#types/store.ts";

// Without this flag React warns that the environment isn't set up for act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// Fake timers let the tests step through the card's delays exactly, without waiting for them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Load = () => Promise<{ default: ComponentType }>;
/** A card in a new window. */
async function open(load: Load, appBridge: Partial<AppBridge>) {
	// The card modules read the bridge's functions while loading. Without a reset, a second test
	// would get the cached module with the functions of the former bridge.
	vi.resetModules();
	// Configurable, so that the next test can define the property anew; otherwise that would
	// throw.
	Object.defineProperty(window, "appBridge", { value: standInBridge(appBridge), configurable: true });
	// The reset also discards the copy imported at the top, so the texts are loaded again before
	// the card.
	await import("#renderer/app/i18n.ts");
	const { default: Card } = await load();
	const place = document.createElement("div");
	await act(async () => createRoot(place).render(<Card />));
	// Moves the clock inside act, so that state changes caused by timers are rendered before the
	// next check.
	const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
	// Lets the data arrive and short timers run, since the tests expect a shown card as soon as
	// this returns.
	await wait(50);
	// The label for screen readers goes before the text, which is how the close button, holding
	// just an icon, is found as "Close".
	const button = (name: string) =>
		[...place.querySelectorAll("button")].find(
			(one) => (one.getAttribute("aria-label") ?? one.textContent) === name,
		);
	// Does nothing if the button is missing or disabled, so a test has to check the effect and
	// can't rely on the click.
	const click = (name: string) => act(async () => button(name)?.click());
	return { place, wait, button, click, isShown: () => place.querySelector("[data-shown]") !== null };
}

const update: UpdateNotificationData = {
	version: "1.2.0",
	state: "available",
	forceUpdate: false,
	manualInstall: false,
};
async function openUpdate(change: Partial<UpdateNotificationData>) {
	const updateNotificationRespond = vi.fn<NonNullable<AppBridge["updateNotificationRespond"]>>();
	const card = await open(() => import("./UpdateNotificationCard.tsx"), {
		getUpdateNotificationData: async () => ({ ...update, ...change }),
		updateNotificationRespond,
	});
	// Flattened to the bare actions: the calls [["update"]] become ["update"].
	return { ...card, answers: () => updateNotificationRespond.mock.calls.flat() };
}

test("a notice takes the first data that comes, and says once that it can be shown", async () => {
	const meetingNotificationReady = vi.fn<NonNullable<AppBridge["meetingNotificationReady"]>>();
	const data = { detectionId: "1", source: "call", key: "", title: "", body: "" } as const;
	const { place, isShown } = await open(() => import("./MeetingNotificationCard.tsx"), {
		// Delivers while the listener is still being registered, so the pushed data is ahead of
		// the fetched one, whose title "Later" must not show up.
		onMeetingNotificationData: (take) => {
			take({ ...data, event: {} as never });
			return () => {};
		},
		getMeetingNotificationData: async () => ({ ...data, title: "Later", event: {} as never }),
		meetingNotificationReady,
	});
	// The empty title and body fall back to the translated texts; textContent joins them without
	// spaces.
	expect(place.textContent).toBe("Meeting DetectedWant to take notes?Start Recording");
	expect([isShown(), meetingNotificationReady.mock.calls.length]).toEqual([true, 1]);
});

// After the changed data come the button to click, its label afterwards and the one action that
// must be sent.
test.each([
	["a download", {}, "Update Now", "Downloading...", "update"],
	["a guide", { manualInstall: true }, "Update Now", "Update Now", "update"],
	["a restart", { state: "downloaded", forceUpdate: true }, "Restart Now", "Restarting...", "install"],
] as const)("an update that needs %s", async (_case, change, name, label, action) => {
	const { click, button, wait, isShown, answers } = await openUpdate(change);
	await click(name);
	expect(button(label)?.disabled).toBe(true);
	// Closing after the answer must not send a second action. In the restart case there is no
	// close button at all, because that update is required.
	await click("Close");
	// One millisecond short of READ_MS, so the card must still be there; at 600 in all it must be
	// gone.
	await wait(399);
	expect(isShown()).toBe(true);
	await wait(201);
	expect([isShown(), answers()]).toEqual([false, [action]]);
});

test("only an update that isn't required can be closed", async () => {
	expect((await openUpdate({ forceUpdate: true })).button("Close")).toBeUndefined();
	const { click, wait, answers } = await openUpdate({});
	await click("Close");
	await wait(600);
	expect(answers()).toEqual(["dismiss"]);
});

test("the recording notice follows its note's title", async () => {
	// Replaced by the card's own listener once it subscribes, so the test can announce a changed
	// note.
	let change: (note: NoteItem) => void = () => {};
	const note = { id: 1, title: "Ad hoc", deleted_at: null } as NoteItem;
	const { place } = await open(() => import("./RecordingNoticeCard.tsx"), {
		getRecordingNoticeData: async () => ({ noteId: 1, noteTitle: "Ad hoc" }) as RecordingNoticeData,
		getNote: async () => note,
		onNoteUpdated: (take) => {
			change = take;
			return () => {};
		},
	});
	expect(place.textContent).toContain("Recording · Ad hoc");
	// Only the note changes here, not the notice's data, which still says "Ad hoc".
	await act(async () => change({ ...note, title: "Budget" }));
	expect(place.textContent).toContain("Recording · Budget");
});

test("the recording notice offers a line for the call, as often as it is wanted", async () => {
	const data: RecordingNoticeData = {
		noteId: 1,
		noteTitle: null,
		systemAudioActive: true,
		consentNotice: { offer: true, appName: "Team Call", reason: "named" },
		liveCall: false,
	};
	// Read anew at each copy, so setting it to true lets the next one succeed.
	let isClipboardFree = false;
	const recordingNoticeRespond = vi.fn<NonNullable<AppBridge["recordingNoticeRespond"]>>();
	const { place, click, wait, isShown } = await open(() => import("./RecordingNoticeCard.tsx"), {
		getRecordingNoticeData: async () => data,
		writeClipboard: async () => ({ success: isClipboardFree }),
		recordingNoticeRespond,
	});
	await click("Copy notice");
	// The failed copy isn't reported and keeps the label, which is why "Copy notice" can be found
	// again below.
	expect(recordingNoticeRespond).not.toHaveBeenCalled();
	isClipboardFree = true;
	await click("Copy notice");
	expect(place.textContent).toContain("Copied — paste it into Team Call.");
	await click("Copy again");
	expect(isShown()).toBe(true);
	await click("Got it");
	// Comes after the answer, when the button is disabled, so two copies and one dismissal are all
	// that is sent.
	await click("Don't show again");
	await wait(200);
	expect(recordingNoticeRespond.mock.calls.flat()).toEqual(["copied", "copied", "dismiss"]);
});
