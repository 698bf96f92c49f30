// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { TargetChange } from "#utils/dictation/dictationTargetPolicy.ts";

beforeEach(() => localStorage.clear());

/**
 * The stored target has to be there before the window opens, as one left from an earlier session.
 * The note open beside it is 5.
 */
const openWithTarget = async (target: string | null) => {
	if (target) localStorage.setItem("dictationTargetNoteId", target);
	const told = vi.fn<NonNullable<AppBridge["notifyDictationTargetChanged"]>>();
	const { getSettings } = await openTestWindow({ notifyDictationTargetChanged: told });
	const { neighbours } = await import("./neighbours.ts");
	neighbours.dictationNotes = { openNoteId: () => 5, followTarget: vi.fn<() => void>() };
	return { getSettings, told: told.mock.calls };
};

// Every case starts from note 7, not pinned. Opening 7 again changes neither note nor pin, so
// nobody is told; choosing 7 changes the pin, and that is enough to be told.
test.each<[string, TargetChange, noteId: number | null, isPinned: boolean, told: unknown[]]>([
	["choosing the same note pins it", { kind: "chosen", noteId: 7 }, 7, true, [[7, "explicit"]]],
	["opening another one", { kind: "opened", noteId: 8 }, 8, false, [[8, "remote"]]],
	["opening the same one", { kind: "opened", noteId: 7 }, 7, false, []],
	["following the open note", { kind: "unpinned" }, 5, false, [[5, "pin"]]],
	["no note", { kind: "chosen", noteId: null }, null, false, [[null, "explicit"]]],
])("dictation's target is kept and told: %s", async (_case, change, noteId, pinned, expected) => {
	const { getSettings, told } = await openWithTarget("7");
	getSettings().changeDictationTarget(change);
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: noteId, dictationTargetPinned: pinned });
	// No target means no entry at all, not the text "null".
	expect(localStorage.getItem("dictationTargetNoteId")).toBe(noteId === null ? null : String(noteId));
	expect(told.map(([id, about]) => [id, about?.source])).toEqual(expected);
});

test("the main process hears at once that recordings aren't kept any more", async () => {
	const syncKeptSettings = vi.fn<AppBridge["syncKeptSettings"]>();
	const { getSettings } = await openTestWindow({ syncKeptSettings });
	getSettings().setDataRetentionEnabled(false);
	// Checked without waiting, so the news has to go out within the setter itself.
	expect(syncKeptSettings.mock.lastCall).toMatchObject([{ dataRetentionEnabled: false }]);
});

test("dictation into notes goes to the open one when none is chosen", async () => {
	const { getSettings } = await openWithTarget(null);
	getSettings().setDictationDestination("note");
	// Nothing was stored, so the open note 5 becomes the target, and it stays unpinned.
	expect(getSettings()).toMatchObject({ dictationTargetNoteId: 5, dictationTargetPinned: false });
});

test.each([
	[true, "orvasi"],
	[false, "byok"],
])(
	"signing in opens the maker's cloud where nothing was chosen, if there is one (%s)",
	async (isThere, speech) => {
		// Replaced before the window opens, so that the settings are loaded with this value of the
		// flag.
		vi.doMock("#config/productFeatures.ts", async (load) => ({
			...(await load<object>()),
			CORVALEN_CLOUD_ROUTE_ENABLED: isThere,
		}));
		// A provider of one's own counts as a choice: the text agent ends on "byok" although no
		// mode was stored for it. Clean-up has a stored mode and keeps it, which leaves only
		// transcription to follow the flag.
		localStorage.setItem("textAgentProvider", "groq");
		localStorage.setItem("cleanupCloudMode", "byok");
		const { getSettings } = await openTestWindow();
		getSettings().setIsSignedIn(true);
		expect(getSettings()).toMatchObject({
			cleanupCloudMode: "byok",
			textAgentCloudMode: "byok",
			cloudTranscriptionMode: speech,
		});
		getSettings().setIsSignedIn(false);
		// Signing out turns "orvasi" back into "byok"; in the second case it was "byok" all along.
		expect(getSettings().cloudTranscriptionMode).toBe("byok");
		// The replacement would otherwise last into the tests that follow.
		vi.doUnmock("#config/productFeatures.ts");
	},
);

test.each([
	[true, "F9"],
	[false, "F7"],
])("the chat hotkey waits for its registration (%s)", async (success, expected) => {
	localStorage.setItem("chatAgentKey", "F7");
	const updateAgentHotkey = async () => ({ success, message: "" });
	const { getSettings } = await openTestWindow({ updateAgentHotkey });
	getSettings().setChatAgentKey("F9");
	// The bridge answers with a promise, so right after the setter the old key still holds.
	expect(getSettings().chatAgentKey).toBe("F7");
	// A timer fires after the promises already waiting, which gives the answer time to be stored.
	await new Promise((resolve) => setTimeout(resolve));
	expect(getSettings().chatAgentKey).toBe(expected);
});
