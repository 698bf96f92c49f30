/*
 * Checks that spoken words stay visible until the stored note has them, and that an older
 * recording can't disturb the words of a newer one. The tests send events through the listeners
 * LiveWords has registered, and read the outcome from the store. That store is shared by the whole
 * module, so each test ends its LiveWords.
 */
import { expect, test } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { MeetingSegmentEvent } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { LiveWords, useLiveWordsStore } from "./liveWords.ts";

/** The main process, as far as it tells of words. */
function startMain() {
	// Each listener can be taken out again, so a LiveWords that has ended hears nothing more.
	const listeners = { segment: new Set<(event: never) => void>(), note: new Set<(event: never) => void>() };
	const listenTo = (of: Set<(event: never) => void>) => (listener: (event: never) => void) => {
		of.add(listener);
		return () => of.delete(listener);
	};
	const main = standInBridge({
		onMeetingTranscriptionSegment: listenTo(listeners.segment),
		onNoteUpdated: listenTo(listeners.note),
	} as unknown as Partial<AppBridge>);
	const hear = (event: MeetingSegmentEvent) => {
		for (const listener of listeners.segment) listener(event as never);
	};
	const store = (note: Partial<NoteItem>) => {
		for (const listener of listeners.note) listener(note as never);
	};
	return { main, hear, store };
}
const shown = () => useLiveWordsStore.getState().lines.map(({ text, speaker }) => `${speaker}: ${text}`);
const final = (text: string, timestamp: number) =>
	({ type: "final", source: "system", text, timestamp }) as const;

test("words are shown until the note has them", () => {
	const { main, hear, store } = startMain();
	const words = new LiveWords(1, null, main);
	hear({ type: "partial", source: "system", text: "How" });
	expect(shown()).toEqual(["speaker_0: How"]);
	hear(final("How many?", 1000));
	hear(final("Ten", 2000));
	hear(final("Echo", 3000));
	// A retraction finds its line by source, time and text, so all three have to be the same.
	hear({ ...final("Echo", 3000), type: "retract" });
	expect(shown()).toEqual(["speaker_0: How many?", "speaker_0: Ten"]);
	// The user has deleted the first line by now.
	const transcript = serializeTranscriptSegments([{ text: "Ten", source: "system", timestamp: 2000 }]);
	// "Ten" is the last waiting line that the note has. All up to it is dropped, so "How many?"
	// goes as well, though the note doesn't have it.
	store({ id: 1, transcript });
	expect(shown()).toEqual([]);
	hear({ type: "partial", source: "mic", text: "So" });
	// Unfinished words never wait for the note; the end has to clear them too.
	words.end();
	expect(shown()).toEqual([]);
});

test("a recording that begins while another one's words are still written shows only its own", () => {
	const { main, hear, store } = startMain();
	const before = new LiveWords(1, null, main);
	hear(final("Before", 1000));
	// The constructor ends the LiveWords before it, which takes "Before" off the screen.
	const words = new LiveWords(2, null, main);
	hear(final("Now", 2000));
	store({ id: 1, transcript: null });
	// It has ended already, so this does nothing. Otherwise it would empty the lines of the second
	// recording.
	before.end();
	expect(shown()).toEqual(["speaker_0: Now"]);
	words.end();
});
