// @vitest-environment happy-dom
import { act, type ComponentType } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";

// React's `act` expects this flag on the global object; without it React warns that the
// environment is not configured for `act`.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
type Ask = (...values: unknown[]) => Promise<unknown>;
/**
 * The listeners by event name. One name holds one listener, so a second subscription under the
 * same name replaces the first.
 */
const heard = new Map<string, (value: unknown) => void>();
/**
 * Builds a subscribe function for the bridge: it stores the listener under `name` and returns the
 * function that removes it again, as the real subscriptions are used in the views.
 */
const event = (name: string) => (hear: (value: unknown) => void) => {
	heard.set(name, hear);
	return () => heard.delete(name);
};
/**
 * Calls the stored listener inside `act`, so that the state it changes is rendered before the test
 * goes on. With no listener under the name nothing happens.
 */
const tell = (name: string, value: unknown = {}) => act(async () => heard.get(name)?.(value));

/**
 * Set by `draw` and unmounted after each test, so a test has to call `draw`.
 */
let root: Root;
beforeEach(() => {
	localStorage.clear();
	heard.clear();
});
afterEach(async () => {
	// Unmounting comes first, so that cleanups of effects, such as a `clearTimeout`, still meet
	// the timers and the document they were set up with.
	await act(async () => root.unmount());
	document.body.replaceChildren();
	vi.useRealTimers();
	vi.restoreAllMocks();
});

/** A view in a new window, with the given members of the bridge and settings. */
async function draw(load: () => Promise<{ default: ComponentType }>, members: object, settings: object = {}) {
	// `members` is spread last, so a test could also replace the platform. The settings are
	// written before anything is rendered, so the first render already sees them.
	const window = await openTestWindow({ getPlatform: () => "linux", ...members } as never);
	window.useSettingsStore.setState(settings);
	// The module exports a promise for the texts. It is awaited because the tests find buttons by
	// the words on them.
	await import("#renderer/app/i18n.ts").then(({ textsAreThere }) => textsAreThere);
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const { Tooltips } = await import("#renderer/ui/Tooltip.tsx");
	// `load` runs only now, with bridge and settings in place, so it may also prepare a store that
	// the view reads at its first render.
	const { default: View } = await load();
	root = createRoot(document.body.appendChild(document.createElement("div")));
	// The async form of `act` also lets effects and the promises they start settle, as far as
	// these resolve at once.
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<Tooltips>
					<View />
				</Tooltips>
			</ToastProvider>,
		),
	);
	return window;
}
const text = () => document.body.textContent ?? "";
/**
 * Compares the whole text or the whole label, so "Delete" does not match a question such as
 * "Delete 1 …".
 */
const buttons = (name: string, within: ParentNode = document) =>
	[...within.querySelectorAll("button")].filter(
		(one) => one.textContent === name || one.getAttribute("aria-label") === name,
	);
/**
 * Takes the last match in the document. Each card has a Delete button of its own, and the one of
 * the selection bar is reached because it comes later.
 */
const press = (name: string, within?: ParentNode) => act(async () => buttons(name, within).at(-1)?.click());
const type = (words: string) =>
	act(async () => {
		const field = document.querySelector("input") as HTMLInputElement;
		// React keeps track of the value through a setter on the element itself. The setter of the
		// prototype goes round it, so the input event below counts as a change.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(field, words);
		field.dispatchEvent(new Event("input", { bubbles: true }));
		// Enter is what hands the typed words over; the input event alone only fills the field.
		field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
	});

/**
 * A finished, valid recording with audio. The text carries the id, by which `select` finds the
 * card, and `change` overrides single columns.
 */
const row = (id: number, change: object = {}) => ({
	id,
	text: `Words ${id}`,
	raw_text: null,
	timestamp: "2024-05-01 10:00:00",
	status: "completed",
	has_audio: 1,
	is_invalid: 0,
	...change,
});
async function drawHistory(rows: object[], members: object = {}) {
	return draw(
		async () => {
			// The store is imported, subscribed and filled before the view is loaded: the first
			// render then has its rows, and `tell` finds the listeners of the two events below.
			const { transcriptionHistory } = await import("./historyStore.ts");
			transcriptionHistory.listen();
			await transcriptionHistory.load();
			return import("./history/HistoryView.tsx");
		},
		{
			getTranscriptions: async () => rows,
			getTranscriptionGroups: async () => [],
			onTranscriptionsInvalidMarked: event("invalid"),
			onTranscriptionsDeleted: event("deleted"),
			...members,
		},
	);
}
/**
 * Selects one card after the other, so the order of the arguments is the order of selection.
 */
const select = async (...ids: number[]) => {
	for (const id of ids) {
		// A partial match: "Words 1" is also found in "Words 10", so ids used together must not
		// begin with one another.
		const card = [...document.querySelectorAll("article")].find((one) =>
			one.textContent?.includes(`Words ${id}`),
		);
		await press("Select recording", card);
	}
};

test("selected recordings are deleted together, in the order of their selection; a failure keeps them selected", async () => {
	// Only the first call fails. What later calls answer is set further down, after the failure
	// has been seen.
	const deleteTranscriptions = vi.fn<Ask>().mockRejectedValueOnce(new Error("closed"));
	await drawHistory([row(9), row(5), row(4), row(3)], { deleteTranscriptions });
	await select(5, 3, 9);
	// The first press turns the bar into a question, the second one answers it.
	await press("Delete");
	await press("Delete");
	expect(text()).toContain("Couldn't delete");
	await press("OK");
	expect(text()).toContain("3 selected");
	deleteTranscriptions.mockResolvedValue({ success: true, deleted: 3 });
	await press("Delete");
	await press("Delete");
	// Both attempts pass the ids as selected, 5, 3, 9, and not as listed, 9, 5, 4, 3. The outer
	// brackets are calls, the next ones arguments, and the inner ones the list of ids.
	expect(deleteTranscriptions.mock.calls).toEqual([[[5, 3, 9]], [[5, 3, 9]]]);
	// Of four cards three are named, so one is left, that of id 4, and the bar with its count is
	// gone.
	await tell("deleted", { ids: [5, 3, 9] });
	expect([text().includes("selected"), document.querySelectorAll("article").length]).toEqual([false, 1]);
});

test("a double click on what asks before it deletes only asks", async () => {
	const deleteTranscriptions = vi.fn<Ask>();
	await drawHistory([row(1)], { deleteTranscriptions });
	await select(1);
	await press("Delete");
	// `detail: 2` marks the second click of a double click. By then the question has taken the
	// place of the first button, so the last "Delete" is the one that confirms.
	const second = new MouseEvent("click", { bubbles: true, detail: 2 });
	await act(async () => buttons("Delete").at(-1)?.dispatchEvent(second));
	expect([deleteTranscriptions.mock.calls, text().includes("Delete 1 ")]).toEqual([[], true]);
});

test("what another window has deleted is selected no longer", async () => {
	await drawHistory([row(3), row(2), row(1)]);
	await select(2, 1);
	await press("Delete");
	// The question is open for two recordings. When one of them goes, it must stay open and count
	// only the other.
	await tell("deleted", { ids: [2] });
	expect(text()).toContain("Delete 1 ");
	// This empties the selection while the question is still open. The next selection has to start
	// with the plain actions, not with the old question.
	await tell("deleted", { ids: [1] });
	await select(3);
	expect(text()).toContain("1 selected"); // and no question yet
});

test("both flags are offered for a mixed selection, and cards follow a mark made elsewhere", async () => {
	await drawHistory([row(2), row(1, { is_invalid: 1 })]);
	// Recording 2 is valid, so only flagging is offered. Adding recording 1, which starts out as
	// flagged, brings the opposite action as well.
	await select(2);
	expect([buttons("Flag as Inaccurate").length, buttons("Mark as Accurate").length]).toEqual([1, 0]);
	await select(1);
	expect([buttons("Flag as Inaccurate").length, buttons("Mark as Accurate").length]).toEqual([1, 1]);
	// Recording 1 was flagged before, recording 2 was not; after the event both cards carry a
	// badge.
	await tell("invalid", { ids: [1, 2], invalid: true });
	expect(document.querySelectorAll("article .badge")).toHaveLength(2);
});

/**
 * A failure that the settings can mend, which is why its card offers a way there.
 */
const failed = { status: "failed", text: "", error_code: "INVALID_KEY", error_message: "401" };
// Each case has a name, the columns that differ from `row`, the buttons in their order in the
// document, and words the card must show. A failed recording has its retry ahead of the folder
// button; without audio it has neither.
test.each<[string, object, string[], string]>([
	[
		"finished",
		{ raw_text: "words" },
		["View raw transcript", "Show in File Manager", "Re-transcribe", "Copy text", "Paste again", "Delete"],
		"Words 1",
	],
	[
		"waiting",
		{ status: "processing", text: "" },
		["Show in File Manager", "Re-transcribe", "Delete"],
		"Waiting to transcribe…",
	],
	[
		"failed",
		failed,
		["Set up your transcription provider", "Re-transcribe", "Show in File Manager", "Delete"],
		"then click retry",
	],
	[
		"failed and silent",
		{ ...failed, has_audio: 0 },
		["Set up your transcription provider in Settings", "Delete"],
		"Transcription failed",
	],
])("a recording that is %s offers what can be done with it", async (_case, change, expected, words) => {
	await drawHistory([row(1, change)]);
	const card = document.querySelector("article") as HTMLElement;
	// The label goes before the text, since a button with only an icon has no text of its own.
	const names = [...card.querySelectorAll("button")].map(
		(one) => one.getAttribute("aria-label") ?? one.textContent,
	);
	expect(names).toEqual(["Select recording", ...expected]);
	expect(card.textContent).toContain(words);
});

// What the bridge answers to `pasteText`, and the message that must follow from it.
test.each([
	["pasted", "Text pasted at the cursor"],
	["copied", "Text copied to your clipboard"],
	["missed", "Couldn't paste"],
])("words that are pasted again are told to be where they are: %s", async (outcome, told) => {
	vi.spyOn(document, "hasFocus").mockReturnValue(false); // another window has it
	await drawHistory([row(1)], { pasteText: async () => outcome });
	await press("Paste again");
	// Polls, because the message may appear only after the press itself has settled.
	await expect.poll(text).toContain(told);
});

test("the live stream rests four seconds after the last result, and not during the next words", async () => {
	// Only the two timer functions are faked; everything else that async `act` may rely on stays
	// real.
	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
	const events = { onPreviewText: event("text"), onPreviewResult: event("result") };
	await draw(async () => ({ default: (await import("./history/LiveStreamTab.tsx")).LiveStreamTab }), events);
	const status = () => document.querySelector("[role=status]")?.textContent;
	const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms));
	expect(status()).toBe("Waiting for dictation...");
	await tell("result", { text: "One." });
	await pass(1000);
	// Interim words one second after a result must cancel its rest. Five more seconds, six in all,
	// would otherwise have passed the limit of four.
	await tell("text", " two ");
	await pass(5000);
	expect(status()).toBe("Transcribing...");
	await tell("result", { text: "Two." });
	// One millisecond short of the limit the status still stands; the next one ends it.
	await pass(3999);
	expect(status()).toBe("Cleaning up text...");
	await pass(1);
	expect(status()).toBe("Waiting for dictation...");
});

test("a meeting without a call opens its note, and no browser", async () => {
	const [joinCalendarMeeting, openExternal] = [vi.fn<Ask>(), vi.fn<Ask>()].map((ask) =>
		ask.mockResolvedValue({ success: true }),
	);
	// Conference data with a phone number alone holds nothing a browser could open, so this
	// meeting gets "Open" and not "Join".
	const phone = JSON.stringify({ entryPoints: [{ entryPointType: "phone", uri: "tel:1" }] });
	// A time relative to now, in minutes; negative values lie in the past.
	const soon = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
	const meeting = {
		summary: "Choir",
		start_time: soon(-5),
		end_time: soon(5),
		attendees_count: 1,
		is_all_day: 0,
	};
	// One meeting without a web call, one with a link and an empty title, and one that ended an
	// hour ago. The first two are running now and count as upcoming.
	const events = [
		{ ...meeting, id: "a", conference_data: phone },
		{ ...meeting, id: "b", summary: "", hangout_link: "https://meet.example/b" },
		{ ...meeting, id: "c", start_time: soon(-90), end_time: soon(-60) },
	];
	const main = {
		gcalGetAllEvents: async () => ({ success: true, events }),
		joinCalendarMeeting,
		openExternal,
	};
	await draw(() => import("./MeetingsView.tsx"), main, { gcalConnected: true });
	expect(text()).toMatch(/^Meetings3 meetings.*Upcoming.*1 attendee.*Untitled Event.*Past/);
	await press("Open");
	expect([joinCalendarMeeting!.mock.calls, openExternal!.mock.calls]).toEqual([[["a"]], []]);
	// The mocks keep their earlier calls, so the expected list grows from `a` to `a`, `b`, while
	// the browser is opened for `b` alone.
	await press("Join");
	expect([joinCalendarMeeting!.mock.calls, openExternal!.mock.calls]).toEqual([
		[["a"], ["b"]],
		[["https://meet.example/b"]],
	]);
});

test("a calendar that stays open overnight shows the new day's meetings", async () => {
	// `Date` is faked along with the timers, since the view has to notice a new day. The clock
	// starts on 10 June at 22:00; months count from 0.
	vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: new Date(2026, 5, 10, 22) });
	const meeting = { id: "a", summary: "Choir", attendees_count: 0, is_all_day: 0, capture_mode: "silent" };
	const times = { start_time: new Date(2026, 5, 11, 9), end_time: new Date(2026, 5, 11, 10) };
	const main = {
		// The same event is returned for whatever range is asked, so it is up to the view not to
		// show it under the wrong day.
		gcalGetEventsInRange: async () => ({ success: true, events: [{ ...meeting, ...times }] }),
	};
	await draw(() => import("./CalendarView.tsx"), main, { gcalConnected: true });
	expect(text()).not.toContain("Choir");
	// Ten hours lead past midnight to 08:00 on 11 June, an hour before the meeting starts.
	act(() => void vi.advanceTimersByTime(10 * 3_600_000));
	expect(text()).toMatch(/Today.*Choir/);
});

test("the dictionary grows by what is typed, and keeps the agent's name when it is cleared", async () => {
	const { getSettings } = await draw(
		() => import("./DictionaryView.tsx"),
		{ setDictionary: async () => ({ success: true }) },
		{ customDictionary: [] },
	);
	// A comma separates words, so one entry adds two. The second is the agent's name, which gets
	// no button to remove it.
	await type("gRPC, Corvalen");
	expect(getSettings().customDictionary).toEqual(["gRPC", "Corvalen"]);
	expect(buttons("Remove Corvalen")).toEqual([]);
	// A word that is there already is not added again, and it stays in the field.
	await type("gRPC");
	expect(document.querySelector("input")?.value).toBe("gRPC");
	// Clearing asks first, and the Delete button of the question confirms it.
	await press("Clear all");
	await press("Delete");
	expect(getSettings().customDictionary).toEqual(["Corvalen"]);
});

test("behind a removed word the keyboard is with the next one, behind a clicked one with the field", async () => {
	const words = { customDictionary: ["Ann", "Ben", "Eva"] };
	await draw(() => import("./DictionaryView.tsx"), { setDictionary: async () => ({ success: true }) }, words);
	await press("Remove Ann");
	expect(document.activeElement?.getAttribute("aria-label")).toBe("Remove Ben");
	// A mouse click has a `detail` of 1. `press` uses `click()`, whose event has 0, as one from
	// the keyboard does; the view tells the two apart by where it puts the focus.
	const click = new MouseEvent("click", { bubbles: true, detail: 1 });
	await act(async () => void buttons("Remove Ben")[0]?.dispatchEvent(click));
	expect(document.activeElement?.tagName).toBe("INPUT");
});

test("figures that can't be read again stay", async () => {
	const summary = {
		totalMinutesRecorded: 1284.5,
		totalNotes: 1,
		totalTranscriptions: 2,
		downloadedModels: 0,
		storageBytes: 0,
	};
	const getAppMetrics = vi.fn<Ask>(async () => ({ summary, modelUsage: [], recentNotes: [] }));
	const gpu = { cuda: true, vulkan: true };
	await draw(() => import("./HealthView.tsx"), { getAppMetrics, getServiceHealth: async () => ({ gpu }) });
	// The first reading has succeeded by now; from here on each one fails. The error must appear
	// above the old figures, not instead of them.
	getAppMetrics.mockRejectedValue(new Error("gone"));
	await press("Refresh");
	expect(text()).toMatch(/Could not load health status1,284.5.*No notes yet.*0 B/);
	await press("System Health");
	// Both kinds of acceleration are reported as there; the pattern ends with the line, so CUDA is
	// named and nothing follows it.
	expect(text()).toMatch(/GPU AccelerationCUDARunning$/);
});

test("a file that is too large for a key goes to the account's cloud, where there is one", async () => {
	// `doMock` is not hoisted and acts on later imports, so it must precede the loading of the
	// view. All other exports stay as they are.
	vi.doMock("#config/productFeatures.ts", async (load) => ({
		...(await load<object>()),
		CORVALEN_CLOUD_ROUTE_ENABLED: true,
	}));
	const settings = {
		isSignedIn: true,
		useLocalWhisper: false,
		transcriptionMode: "providers" as const,
		cloudTranscriptionProvider: "groq",
	};
	await draw(() => import("./upload/UploadView.tsx"), {}, settings);
	// The view has been loaded with the changed flag and keeps it; this is for imports that come
	// later.
	vi.doUnmock("#config/productFeatures.ts");
	const { upload } = await import("./upload/uploadStore.ts");
	// 30 × 1024 × 1024 bytes are shown as 30.0 MB. At that size the provider's own Transcribe
	// button gives way to the one for the cloud.
	await act(async () => upload.select({ name: "a.wav", path: "/a.wav", sizeBytes: 30 * 1024 * 1024 }));
	expect([buttons("Transcribe"), buttons("Corvalen Cloud").length]).toEqual([[], 1]);
	await press("Corvalen Cloud");
	expect(text()).toContain("30.0 MB · Corvalen CloudLarge files are split and transcribed in parallel.");
	expect(buttons("Transcribe")).toHaveLength(1);
});

test("a double click opens one dialog for the file to upload", async () => {
	// The promise never settles, so the first dialog still counts as open when the second click
	// comes.
	const selectAudioFile = vi.fn<() => Promise<{ canceled: boolean }>>(() => new Promise(() => {}));
	await draw(
		() => import("./upload/UploadView.tsx"),
		{ selectAudioFile },
		{
			useLocalWhisper: false,
			groqApiKey: "key",
			cloudTranscriptionProvider: "groq",
			transcriptionMode: "providers",
		},
	);
	const place = document.querySelector<HTMLElement>(".upload-drop");
	await act(async () => place?.click());
	await act(async () => place?.click());
	expect(selectAudioFile).toHaveBeenCalledOnce();
});

test("an upload goes on while its view is left", async () => {
	// Does nothing until `transcribeAudioFile` is called, which puts the `resolve` of its promise
	// here. The test thereby decides when the transcription ends.
	let answer = (_heard: object) => {};
	const saved = { success: true, note: { id: 1 } };
	await draw(() => import("./upload/UploadView.tsx"), {
		saveNote: async () => saved,
		transcribeAudioFile: () => new Promise((resolve) => (answer = resolve)),
	});
	const { upload } = await import("./upload/uploadStore.ts");
	await act(async () => upload.select({ name: "a.wav", path: "/a.wav", sizeBytes: 9 }));
	await press("Transcribe");
	// Takes the view away but keeps the root, which is unmounted after the test. The answer
	// arrives with no view left, so only the store can receive it.
	await act(async () => root.render(null));
	answer({ success: false, error: "The engine has crashed" });
	await vi.waitFor(() =>
		expect(upload.store.getState()).toMatchObject({ message: "The engine has crashed" }),
	);
});
