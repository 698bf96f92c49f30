/*
 * Checks when the queue drops a finished summary because the main process has stored one of the
 * same words meanwhile. Each case sends one request through a queue with a faked main process and
 * model, and counts how often a summary is stored.
 */
import { expect, test, vi } from "vitest";
import { createBrewQueue } from "./brewQueue.ts";

const said = { id: 3 };
test.each([
	["a note that is that recording has it already", [said], "", 0],
	["a note with words of its own gets one of all", [said], "My own words", 1],
	["so does one with earlier recordings", [said, { id: 2 }], "", 1],
])(
	"while a summary was written, the last recording has got its own: %s",
	async (_case, recordings, rawContent, made) => {
		// Task and content hash match the request in every case, so the recordings and the note's
		// own words alone decide whether it counts as the same summary.
		const own = { id: 1, action_id: 7, source_content_hash: "all", source_transcription_id: said.id };
		const createBrew = vi.fn<() => Promise<object>>(async () => ({ success: true, brew: { ...own, id: 2 } }));
		const queue = createBrewQueue({
			main: {
				createBrew,
				getBrewsForNote: async () => [own],
				getNote: async () => ({ title: "Plan" }),
				getTranscriptionsForNote: async () => recordings,
				notifyBrewComplete: async () => {},
				updateNote: async () => ({}),
			} as never,
			findModel: () => ({
				id: "m",
				isMissing: false,
				contextTokens: async () => null,
				ask: async () => "All",
			}),
			wantsTitle: () => false,
			changeNote: () => new Promise(() => {}), // the window closes: the next start must not write it again
		});
		const words = {
			contentHash: "all",
			rawContent,
			transcriptBlock: "Words",
			isMeetingNote: true,
			readIds: [],
		};
		queue.runBackgroundAction({ noteId: 1, action: { id: 7, name: "Notes", prompt: "" }, ...words });
		// In the cases that store one, changeNote never resolves and the run stays open; it leaves
		// this list only because it is marked as stored before that.
		await vi.waitFor(() => expect(queue.listAsked()).toEqual([]));
		expect(createBrew).toHaveBeenCalledTimes(made);
	},
);
