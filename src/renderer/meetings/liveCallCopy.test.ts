// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { LiveCallSegment, LiveCallSnapshot, LiveCallUpdate } from "#types/liveCall.ts";
import { createLiveCallCopy } from "./liveCallCopy.ts";

const meta = { active: false, sessionId: null, intervalSeconds: 90 } as const;
const line = (id: string, timestamp: number): LiveCallSegment => ({ id, text: id, source: "mic", timestamp });

/**
 * Answers and updates read this when they are made, so a test that replaces it changes what the
 * next read brings.
 */
let main: LiveCallSnapshot;
let publish: (update: Partial<LiveCallUpdate>) => void;
/**
 * The calls in the order they came; "stop" is the end of the subscription.
 */
let asked: string[];
let copy: ReturnType<typeof createLiveCallCopy>;
beforeEach(() => {
	main = { revision: 5, meta, segments: [line("b", 2)] };
	asked = [];
	const answer = (name: string) => async () => {
		asked.push(name);
		return { success: true as const, snapshot: main };
	};
	copy = createLiveCallCopy({
		onLiveCallUpdated: (hear) => {
			publish = (update) => hear({ revision: main.revision, meta, ...update });
			return () => asked.push("stop");
		},
		liveCallGetSnapshot: answer("read"),
		liveCallWatch: answer("watch"),
		liveCallUnwatch: answer("unwatch"),
	});
});
const shown = () => copy.store.getState().call?.segments.map(({ id }) => id);
/**
 * Until the first snapshot has arrived the call is null and shown() gives undefined.
 */
const read = () => vi.waitFor(() => expect(shown()).toBeDefined());

test("changes are followed in their order, and one that was missed is made up for", async () => {
	copy.follow({ watch: false });
	await read();
	// The snapshot has "b" already, so it must not appear twice, and "a" with time 1 has to come
	// before it.
	publish({ revision: 6, added: [line("c", 3), line("a", 1), line("b", 2)] });
	expect(shown()).toEqual(["a", "b", "c"]);
	publish({ revision: 6, removed: ["a"] }); // it was counted in the snapshot
	publish({ revision: 7, removed: ["b"] });
	expect(shown()).toEqual(["a", "c"]);
	// Revision 8 is never published. The step from 7 to 9 shows the gap, and the copy reads a
	// whole new snapshot, which has only "d".
	main = { revision: 9, meta, segments: [line("d", 4)] };
	publish({ revision: 9, added: [line("d", 4)] });
	await vi.waitFor(() => expect(shown()).toEqual(["d"]));
	publish({ revision: 10, reset: true });
	// The reset empties the lines by itself: there is no third read.
	expect([shown(), asked]).toEqual([[], ["read", "read"]]);
});

test("however many views watch, the window watches once", async () => {
	const [first, second] = [copy.follow({ watch: true }), copy.follow({ watch: true })];
	await read();
	// The second view still watches, so this must not tell the main process to stop.
	first();
	expect(asked).toEqual(["watch"]);
	second();
	expect(asked).toEqual(["watch", "unwatch", "stop"]);
});
