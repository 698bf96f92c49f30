/*
 * Checks who hears of a changed setting: the tray, the other windows, or every window. Two test
 * windows stand for the one that made the change and one that listens, and a fake tray writes down
 * its calls in order. Changes from a window go through the handlers' fromPage, while those of the
 * tray or the main process call the exported functions directly.
 */
import { beforeEach, expect, test } from "vitest";
import type { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { TrayManager } from "#helpers/windows/menus/trayManager.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { pushDictationTarget, selectMicrophone, settingFanoutHandlers } from "./settingFanoutHandlers.ts";

const { shell, manager } = testWindowManager();
const [sender, other] = [1, 2].map(() => shell.windows.create({ width: 1, height: 1 }).page);
let tray: string[];
/**
 * The managers and services left empty here are needed just to build the handlers; no test calls a
 * handler that uses them.
 */
const hub = {
	app: Object.assign(shell.app, { resourcesPath: null }),
	windows: shell.windows,
	windowManager: manager,
	environmentManager: {} as EnvironmentManager,
	databaseManager: {} as DatabaseManager,
	speechInForce: { look() {} },
	noteFiles: { followSetting: async () => {} },
	trayManager: new Proxy({} as TrayManager, {
		// Any member that is asked for becomes a function that logs its name and its value as
		// JSON. A call without a value gives undefined, so the trim leaves the bare name, as in
		// "updateTrayMenu".
		get: (_, member: string) => (value: unknown) =>
			tray.push(`${member} ${JSON.stringify(value) ?? ""}`.trim()),
	}),
};
const { notifyDictationTargetChanged, notifyDictationDestinationChanged, notifyMicDeviceChanged, syncTray } =
	settingFanoutHandlers(hub);
// The fake tray looks up `tray` at the time of a call, so a new array is enough. The pages keep
// their own lists, which are emptied in place.
beforeEach(() => {
	tray = [];
	for (const page of [sender, other]) page!.sent.length = 0;
});
const from = sender!;
const explicit = { source: "explicit" } as const;

// The expected lists are in sending order, which matters to the receivers: the pin comes before
// its target. The casts let in values that the types forbid, to show what they fall back to.
test.each<[string, () => unknown, string[]]>([
	[
		"a pinned target",
		() => notifyDictationTargetChanged.fromPage(from, 5, { pinned: true }),
		["dictationTargetPinned true", "dictationTargetNoteId 5 remote"],
	],
	[
		"a target that was chosen",
		() => notifyDictationTargetChanged.fromPage(from, null, explicit),
		["dictationTargetPinned false", "dictationTargetNoteId null explicit"],
	],
	[
		"an unknown destination",
		() => notifyDictationDestinationChanged.fromPage(from, "clipboard" as "paste"),
		['dictationDestination "note"'],
	],
	[
		"a microphone that nobody named",
		() => notifyMicDeviceChanged.fromPage(from, undefined as never),
		["preferBuiltInMic true", 'selectedMicDeviceId ""'],
	],
])("other windows hear of %s, the sender doesn't", (_case, change, expected) => {
	change();
	const heard = other!.sentOn("setting-updated") as { key: string; value: unknown; source?: string }[];
	expect(
		heard.map(({ key, value, source = "" }) => `${key} ${JSON.stringify(value)} ${source}`.trim()),
	).toEqual(expected);
	expect(from.sent).toEqual([]);
	// The menu has to be rebuilt after the last change, or it would show the former choice.
	expect(tray.at(-1)).toBe("updateTrayMenu");
});

test("how things stand in a window reaches the tray alone", () => {
	syncTray({
		dictationDestination: "paste",
		dictationTargetNoteId: 7,
		preferBuiltInMic: true,
		selectedMicDeviceId: "",
	});
	// The destination is set first and the rebuild comes last; the setters between them aren't
	// looked at.
	expect([tray.at(0), tray.at(-1)]).toEqual(['setDictationDestination "paste"', "updateTrayMenu"]);
	expect([from.sent, other!.sent]).toEqual([[], []]);
});

test("what the main process or the tray decides reaches every window", () => {
	pushDictationTarget(hub, 7);
	selectMicrophone(hub, { preferBuiltInMic: false, selectedMicDeviceId: "usb" });
	const keys = (from.sentOn("setting-updated") as { key: string }[]).map(({ key }) => key);
	expect(keys).toEqual([
		"dictationTargetPinned",
		"dictationTargetNoteId",
		"dictationDestination", // else the words would still be pasted
		"preferBuiltInMic",
		"selectedMicDeviceId",
	]);
	// Each of the two choices ends with a rebuild of its own.
	expect(tray).toEqual([
		"setDictationTargetNoteId 7",
		'setDictationDestination "note"',
		"updateTrayMenu",
		"setPreferBuiltInMic false",
		'setSelectedMicDeviceId "usb"',
		"updateTrayMenu",
	]);
});
