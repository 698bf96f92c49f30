// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { brewNotice, downloadNotice, hasNoteKeptWords, transcriptionNotice } from "./workNotices.ts";

/**
 * The base for the cases below: a finished retranscription without a notice. They spread their
 * changes over it, so a row names only the fields that matter to it.
 */
const job = { kind: "retranscribe", status: "completed", notice: null, error_message: null } as const;

// A row gives the case, the changed fields and words that title and description must contain
// together. "silence" stands for a null result, which is how the last three rows check that
// nothing is announced.
test.each([
	["done", {}, "Transcription updated"],
	["done, with gaps", { notice: "transcription_incomplete" }, "The gaps are marked in the note transcript."],
	["done, with a reason to keep the note", { notice: "no_old_text" }, "The previous transcription was empty"],
	["done, with an unknown reason", { notice: "title" }, "could not be updated automatically"],
	[
		"failed",
		{ status: "failed", error_message: 'API error: 401 {"error":"no"}' },
		"Failed to re-transcribe: The provider rejected your API key.",
	],
	[
		"failed in words for people",
		{ status: "failed", error_message: "The words stay.", notice: "explained" },
		"Failed to re-transcribe The words stay.",
	],
	[
		"failed without its sound",
		{ status: "failed", error_message: "Audio file not found" },
		"Failed to re-transcribe Audio file not found or expired",
	],
	["cancelled", { status: "failed", error_message: "Cancelled" }, "silence"],
	["running", { status: "processing" }, "silence"],
	["of another kind", { kind: "retry" }, "silence"],
] as const)("a transcription that is %s", (_case, change, said) => {
	const notice = transcriptionNotice({ ...job, ...change });
	expect(notice ? `${notice.title} ${notice.description}` : "silence").toContain(said);
});

test("a recording whose note has kept the former words goes by its note", () => {
	// One of the reasons with a text of its own. The title still says that the transcript was left
	// unchanged, and the note's name comes after it.
	const kept = { ...job, notice: "multi_speaker_range" };
	expect(transcriptionNotice(kept, "Interview")?.title).toBe("Note transcript left unchanged · Interview");
	// A gap notice also belongs to a completed job, yet the note took the new words then, so it
	// must count as false just like no notice at all.
	expect([kept, job, { ...job, notice: "transcription_incomplete" }].map(hasNoteKeptWords)).toEqual([
		true,
		false,
		false,
	]);
});

test("a failed download goes by its name", () => {
	const download = {
		kind: "speech",
		modelId: "small",
		status: "failed",
		error: "connect ECONNREFUSED 127.0.0.1:80",
	} as const;
	// The readable sentence goes into the description while the raw error survives in the detail.
	expect(downloadNotice(download)).toMatchObject({
		title: "Speech model · small download failed",
		description: "Could not reach the download server. Check your internet connection.",
		detail: "connect ECONNREFUSED 127.0.0.1:80",
	});
	// The model id "small" is still in the job here, but a kind with only one model must not show
	// it.
	expect(downloadNotice({ ...download, kind: "diarization" })?.title).toBe("Speaker models download failed");
	expect(downloadNotice({ ...download, status: "downloading" })).toBeNull();
});

test("a failed summary says why, and of which note", () => {
	// The numbers have to reach the placeholders of the translated text: 7 as what is required, 5
	// as the limit.
	const tooLarge = { errorCode: "brew_too_large", errorParams: { required: 7, max: 5 } } as const;
	expect(brewNotice({ status: "error", ...tooLarge })?.description).toContain("(7 passes needed, limit 5)");
	const advice = "It spent the whole reply on reasoning. Turn off thinking for this model in Settings.";
	expect(brewNotice({ status: "error", message: advice })?.description).toBe(advice);
	// The status may stand in the message or in its own field, and both must lead to the same
	// title.
	for (const refusal of [{ message: "HTTP 401" }, { message: "Nope", httpStatus: 401 }])
		expect(brewNotice({ status: "error", ...refusal })?.title).toContain("failed: The provider rejected");
	// An empty message counts as none, so the title gets no reason added.
	expect(brewNotice({ status: "error", message: "" })?.title).toBe("Summary failed");
	expect(brewNotice({ status: "error", noteTitle: "Shopping" })?.title).toBe("Summary failed · Shopping");
	expect(brewNotice({ status: "success" })).toBeNull();
});
