import { expect, test } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { MeetingSegmentEvent } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { LiveWords, useLiveWordsStore } from "./liveWords.ts";

test("words are shown until the note has them", () => {
	let hear = (_event: MeetingSegmentEvent) => {};
	let store = (_note: NoteItem) => {};
	const listen = (set: (listener: never) => void) => (listener: never) => {
		set(listener);
		return () => {};
	};
	const words = new LiveWords(
		1,
		null,
		standInBridge({
			onMeetingTranscriptionSegment: listen((listener) => (hear = listener)),
			onNoteUpdated: listen((listener) => (store = listener)),
		} as Partial<AppBridge>),
	);
	const shown = () => useLiveWordsStore.getState().lines.map(({ text, speaker }) => `${speaker}: ${text}`);
	const final = (text: string, timestamp: number) =>
		({ type: "final", source: "system", text, timestamp }) as const;
	hear({ type: "partial", source: "system", text: "How" });
	expect(shown()).toEqual(["speaker_0: How"]);
	hear(final("How many?", 1000));
	hear(final("Ten", 2000));
	hear(final("Echo", 3000));
	hear({ ...final("Echo", 3000), type: "retract" });
	expect(shown()).toEqual(["speaker_0: How many?", "speaker_0: Ten"]);
	// The user has deleted the first line by now.
	const transcript = serializeTranscriptSegments([{ text: "Ten", source: "system", timestamp: 2000 }]);
	store({ id: 1, transcript } as NoteItem);
	expect(shown()).toEqual([]);
	hear({ type: "partial", source: "mic", text: "So" });
	words.end();
	expect(shown()).toEqual([]);
});
