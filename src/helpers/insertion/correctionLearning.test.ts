import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { CorrectionLearning } from "./correctionLearning.ts";
import { TextEditMonitor } from "./textEditMonitor.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function startLearning() {
	const { store } = openTestStore();
	store.setDictionary(["Cardamom"]);
	const told: unknown[] = [];
	const monitor = new TextEditMonitor({ appPath: "/nowhere", resourcesPath: null });
	const startMonitoring = vi.spyOn(monitor, "startMonitoring").mockReturnValue();
	const stopMonitoring = vi.spyOn(monitor, "stopMonitoring");
	const learning = new CorrectionLearning({
		textEditMonitor: monitor,
		databaseManager: store,
		broadcastToWindows: (channel, ...values) => told.push([channel, ...values]),
	});
	const edit = (newFieldValue: string) =>
		monitor.emit("text-edited", { originalText: "buy some tumeric now", newFieldValue });
	return { learning, store, told, edit, startMonitoring, stopMonitoring };
}

test("a correction is learned once the user pauses, from what then stands there", () => {
	const { store, told, edit } = startLearning();
	edit("buy some turm now");
	vi.advanceTimersByTime(1400);
	edit("buy some turmeric now");
	vi.advanceTimersByTime(1400);
	expect(told).toEqual([]);
	vi.advanceTimersByTime(100);
	const dictionary = ["Cardamom", "turmeric"];
	expect(told).toEqual([
		["dictionary-updated", dictionary],
		["corrections-learned", ["turmeric"]],
	]);
	expect(store.getDictionary()).toEqual(dictionary);
});

test("nothing is watched or learned while the user doesn't want it", () => {
	const { learning, told, edit, startMonitoring } = startLearning();
	edit("buy some turmeric now");
	learning.setEnabled(false);
	edit("buy some turmeric now");
	learning.expectText("text", null)();
	vi.advanceTimersByTime(5000);
	learning.setEnabled(true);
	const follow = learning.expectText("more text", 7);
	learning.expectText("the last text", 7)();
	follow(); // it came into the same field before
	vi.advanceTimersByTime(5000);
	expect(told).toEqual([]);
	expect(startMonitoring.mock.calls).toEqual([["the last text", undefined, { targetPid: 7 }]]);
});

test.each([
	[["CARDAMOM", 7], true, []],
	[["unknown"], true, ["Cardamom"]],
	[[" "], false, ["Cardamom"]],
	["Cardamom", false, ["Cardamom"]],
])("undoing %j answers %s", (words, success, left) => {
	const { learning, store, told } = startLearning();
	expect(learning.undo(words)).toMatchObject({ success });
	expect(told).toEqual(success ? [["dictionary-updated", left]] : []);
	expect(store.getDictionary()).toEqual(left);
});

test("a word that was taken out again doesn't come back while its text is written on", () => {
	const { learning, store, edit, stopMonitoring } = startLearning();
	edit("buy some turmeric now");
	vi.advanceTimersByTime(1500);
	edit("buy some turmeric now, p");
	learning.undo(["turmeric"]);
	vi.advanceTimersByTime(5000);
	expect(store.getDictionary()).toEqual(["Cardamom"]);
	expect(stopMonitoring).toHaveBeenCalled();
});

test("a note tells what became of the last text only, and nothing more once its word was taken out again", () => {
	const { learning, store } = startLearning();
	const edit = { originalText: "buy some tumeric now", newFieldValue: "buy some turmeric now" };
	const tell = () => {
		learning.takeEdit(edit);
		vi.advanceTimersByTime(1500);
		return store.getDictionary();
	};
	learning.expectText("the text after it", null);
	expect(tell()).toEqual(["Cardamom"]);
	learning.expectText(edit.originalText, null);
	expect(tell()).toEqual(["Cardamom", "turmeric"]);
	learning.undo(["turmeric"]);
	expect(tell()).toEqual(["Cardamom"]);
});

test("another text in the same field ends it, and so does data retention that is off", () => {
	const { learning, store, edit, stopMonitoring } = startLearning();
	const write = (value: string) => {
		edit(value);
		vi.advanceTimersByTime(1500);
		return store.getDictionary();
	};
	store.setKeptSettings({ ...store.getKeptSettings(), dataRetentionEnabled: false });
	expect(write("buy some turmeric now")).toEqual(["Cardamom"]);
	store.setKeptSettings({ ...store.getKeptSettings(), dataRetentionEnabled: true });
	learning.expectText("buy some tumeric now", null);
	stopMonitoring.mockClear();
	expect(write("sell some turmeric later")).toEqual(["Cardamom"]);
	expect(stopMonitoring).toHaveBeenCalledOnce();
});

test("a dictionary that can't be read is not replaced", () => {
	const { learning, store, told, edit } = startLearning();
	const read = vi.spyOn(store, "getDictionary").mockImplementation(() => {
		throw new Error("locked");
	});
	edit("buy some turmeric now");
	vi.advanceTimersByTime(1500);
	expect(learning.undo(["Cardamom"])).toEqual({ success: false, error: "locked" });
	read.mockRestore();
	expect([told, store.getDictionary()]).toEqual([[], ["Cardamom"]]);
});
