// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { type Moved, moveNotice } from "./moveNotice.ts";

const moved: Moved = { success: true, targetNote: { title: "Archive" } };
/**
 * Only the reason has a bearing on the notice; moveNotice doesn't read the error.
 */
const failed = (reason: string): Moved => ({ success: false, error: "", reason });
const generic = "The recording could not be moved. Both notes were left unchanged.";

// The third case pins how repeats are treated: "new" and "old" are both unknown, so three failures
// give two sentences, with the generic one said once.
test.each([
	[[moved], "Recording moved", "Moved to “Archive”."],
	[[moved, moved], "Moved 2 recordings", "Moved to “Archive”."],
	[
		[failed("job_active"), moved, failed("new"), failed("old")],
		"Moved 1, left 3 behind",
		`This recording is still transcribing. Try again once it finishes. ${generic}`,
	],
	[[failed("")], "Could not move recording", generic],
])("%o", (all, title, description) => {
	expect(moveNotice(all)).toMatchObject({ title, description });
});
