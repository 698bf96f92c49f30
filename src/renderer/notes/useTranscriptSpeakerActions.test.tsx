// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { beforeEach, expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { SpeakerMapping } from "#types/store.ts";
import type { TranscriptSegment } from "#types/transcript.ts";
import type {
	TranscriptSpeakerActions,
	UseTranscriptSpeakerActionsOptions,
} from "./useTranscriptSpeakerActions.ts";

// React's act warns on each use unless this global flag says that a test is running.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const line = (id: string, speaker: string, more: Partial<TranscriptSegment> = {}): TranscriptSegment => ({
	id,
	text: id,
	source: "system",
	speaker,
	...more,
});
/**
 * Speaker_0 has two lines and a name that is merely suggested; speaker_1 has a name in its line
 * but none in the store.
 */
const segments = [
	line("a", "speaker_0", { suggestedName: "Ada" }),
	line("b", "speaker_1", { speakerName: "bo" }),
	line("c", "speaker_0"),
];
const persistSegments = vi.fn<UseTranscriptSpeakerActionsOptions["persistSegments"]>();
const setSpeakerMapping = vi.fn<() => Promise<{ success: boolean; error?: string }>>();
/** The names of each note, which the test lets arrive. */
let names: Map<number, (rows: Partial<SpeakerMapping>[]) => void>;
let actions: TranscriptSpeakerActions;
let draw: (options?: Partial<UseTranscriptSpeakerActionsOptions>) => Promise<void>;

beforeEach(async () => {
	vi.resetAllMocks();
	// The import below then evaluates the hook and its modules anew for each test, after this
	// test's bridge has been put on window.
	vi.resetModules();
	names = new Map();
	setSpeakerMapping.mockResolvedValue({ success: true });
	// An answer stays pending until a test calls the resolver kept under the note's id, so tests
	// choose when and in which order names arrive.
	const getSpeakerMappings = (noteId: number) =>
		new Promise<SpeakerMapping[]>((resolve) => names.set(noteId, resolve as never));
	const value = standInBridge({ getSpeakerMappings, setSpeakerMapping });
	Object.defineProperty(window, "appBridge", { value, configurable: true });
	const { useTranscriptSpeakerActions } = await import("./useTranscriptSpeakerActions.ts");
	const Probe = (options: UseTranscriptSpeakerActionsOptions) => {
		actions = useTranscriptSpeakerActions(options);
		return null;
	};
	const root: Root = createRoot(document.createElement("div"));
	// The root stays the same within a test, so a second draw changes the hook's options and keeps
	// its state. Options of an earlier draw aren't carried over: what isn't given falls back to
	// the defaults here.
	draw = (options) =>
		act(async () => root.render(<Probe {...{ noteId: 1, segments, persistSegments, ...options }} />));
	await draw();
});
/**
 * Joins the names of the last written transcript, with a dash for a line without one, as in
 * "-,bo,Cy". It is undefined as long as nothing has been written.
 */
const written = () => persistSegments.mock.lastCall?.[0].map((row) => row.speakerName ?? "-").join();

test("a named speaker has the name in the store and on all lines, for good", async () => {
	await act(() => actions.handleConfirmSuggestion("speaker_0", "Ada"));
	expect(setSpeakerMapping).toHaveBeenCalledWith(1, "speaker_0", "Ada");
	expect(written()).toBe("Ada,bo,Ada");
	const [edited, base] = persistSegments.mock.lastCall!;
	expect(edited[0]).toMatchObject({ speakerStatus: "locked", suggestedName: undefined });
	// Compared by identity: the base must be the very array that the edit was made from.
	expect(base).toBe(segments);
	// The store's answer comes after the user's naming and is merged beneath it, so speaker_0
	// stays Ada. ADA and Ada are the same name in lower case, so the choice holds one entry, in
	// the spelling of the first line.
	await act(async () => names.get(1)?.([{ speaker_id: "speaker_1", display_name: "ADA" }]));
	expect(actions.speakerMappings).toEqual({ speaker_0: "Ada", speaker_1: "ADA" });
	expect(actions.knownSpeakers).toEqual([{ display_name: "Ada", email: null }]);
});

// Each row has the names said in the lines, the rows the store answers with, and the names
// expected after the mapping. All lines belong to speaker_0, so "Bo" is a name of one line that
// differs from its speaker's.
test.each([
	["its first name", ["-", "Bo"], [], "Ada Lee,Bo"],
	["another", ["Ada", "Bo"], [{ speaker_id: "speaker_0", display_name: "Ada" }], "Ada Lee,Bo"],
	["another than all brought from another note", ["Ada", "Ada"], [], "Ada Lee,Ada Lee"],
])(
	"a name that only some lines have stays when their speaker gets %s",
	async (_case, said, stored, after) => {
		// A dash makes a line with neither name nor lock; any other name is locked to its line.
		const nameOf = (name: string) => (name === "-" ? {} : { speakerName: name, speakerLocked: true });
		await draw({ segments: said.map((name, place) => line(`${place}`, "speaker_0", nameOf(name))) });
		await act(async () => names.get(1)?.(stored));
		await act(() => actions.handleMapSpeaker("speaker_0", "Ada Lee"));
		expect(written()).toBe(after);
	},
);

test("a name that can't be stored changes no line", async () => {
	// The store's refusal is an answer, not a rejection; the hook turns it into an error with the
	// same text.
	setSpeakerMapping.mockResolvedValue({ success: false, error: "disk full" });
	await act(() => expect(actions.handleMapSpeaker("speaker_0", "Ada")).rejects.toThrow("disk full"));
	expect(persistSegments).not.toHaveBeenCalled();
	// The name is shown before the store answers, so Ada would still be listed here if the refusal
	// didn't take it back.
	expect(actions.knownSpeakers.map(({ display_name }) => display_name)).toEqual(["bo"]);
});

test("while the note is recorded, the recording takes the name", async () => {
	const onLiveSpeakerLock = vi.fn<(id: string, name: string) => void>();
	await draw({ isRecording: true, onLiveSpeakerLock });
	// The store still gets the name first; the hook then returns before it would write lines.
	await act(() => actions.handleMapSpeaker("speaker_0", "Ada"));
	expect(onLiveSpeakerLock).toHaveBeenCalledWith("speaker_0", "Ada");
	expect(persistSegments).not.toHaveBeenCalled();
});

test("a dismissed suggestion is gone from all lines of its speaker", async () => {
	await act(() => actions.handleDismissSuggestion("speaker_0"));
	// Without any write this would be undefined, which isn't false, so the test also fails when
	// nothing is persisted.
	expect(persistSegments.mock.lastCall?.[0].some((row) => row.suggestedName)).toBe(false);
	expect(setSpeakerMapping).not.toHaveBeenCalled();
});

test("selected lines are named and deleted by themselves; a failure keeps the selection", async () => {
	// Each render replaces the actions, and their handlers see the selection of that render. The
	// toggle therefore needs its own act before the next handler is read.
	act(() => actions.handleToggleSelect("c"));
	await act(() => actions.handleBulkAssignName("Cy"));
	// Line a has the same speaker as c and stays without a name, for only c was selected.
	expect([written(), actions.selectedSegmentIds.size]).toEqual(["-,bo,Cy", 0]);

	act(() => actions.handleToggleSelect("a"));
	// Just the next write fails; the second delete below succeeds with the selection that was
	// kept.
	persistSegments.mockRejectedValueOnce(new Error("disk full"));
	await act(() => expect(actions.handleDeleteSelected()).rejects.toThrow("disk full"));
	expect(actions.selectedSegmentIds.size).toBe(1);
	await act(() => actions.handleDeleteSelected());
	// The mock doesn't change the segments, so the delete starts from all three lines again and
	// leaves b and c.
	expect(persistSegments.mock.lastCall?.[0].map(({ id }) => id)).toEqual(["b", "c"]);

	// No line has this id, so its remembered text is undefined and it still counts as selected.
	// Deleting then finds no line to drop, writes nothing and leaves the selection as it is.
	act(() => actions.handleToggleSelect("gone"));
	persistSegments.mockClear();
	await act(() => actions.handleDeleteSelected());
	expect([persistSegments.mock.calls.length, actions.selectedSegmentIds.size]).toEqual([0, 1]);
	act(() => void window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })));
	expect(actions.selectedSegmentIds.size).toBe(0);
});

test("a line that has moved into a selected one's place isn't selected", async () => {
	act(() => actions.handleToggleSelect("a"));
	// The id a now stands for the text "b", while the selection remembers "a" with the text "a".
	await draw({ segments: [{ ...segments[1]!, id: "a" }] });
	await act(() => actions.handleDeleteSelected());
	expect(persistSegments).not.toHaveBeenCalled();
});

test("another note begins without names and selection, and a late answer isn't taken for its own", async () => {
	act(() => actions.handleToggleSelect("a"));
	await draw({ noteId: 2 });
	await act(async () => names.get(2)?.([{ speaker_id: "speaker_0", display_name: "Two" }]));
	// The effect of note 1 was cleaned up when the note changed, so its answer is dropped although
	// it comes last.
	await act(async () => names.get(1)?.([{ speaker_id: "speaker_0", display_name: "One" }]));
	expect([actions.speakerMappings, actions.selectedSegmentIds.size]).toEqual([{ speaker_0: "Two" }, 0]);
});
