/*
 * Runs the store's methods for recordings, groups, jobs and moves between notes against a store
 * that each test opens for itself. Raw queries only set up what the tests don't reach through
 * those methods: a cloud id, a number of attempts, an old creation date. Several tests count on
 * ids that start at 1 and on 99 being unknown. The later ones follow a recording's words,
 * speakers, summaries and jobs into another note and look at both notes afterwards.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import type { NoteItem } from "#types/store.ts";
import { hashOfNote, makeNoteSourceHash } from "#utils/brews/noteSourceHash.ts";

const PAST = "2020-01-01 00:00:00";

test("a recording is there before its text, and its outcome changes nothing else", () => {
	const { store } = openTestStore();
	const { id } = store.createPendingTranscription({ noteId: 7 });
	store.updateTranscriptionAudio(id, { hasAudio: true, audioDurationMs: 900 });
	const recorded = store.getTranscriptionById(id);
	expect(recorded).toMatchObject({ status: "processing", text: "", raw_text: null, has_audio: 1 });
	const engine = { provider: "local", model: "base" };
	// Compared as a whole with the row from before, so a change to any further column, such as the
	// audio mark, would fail here. The raw text follows the text, as none is given.
	expect(store.finalizeTranscription(id, { text: "Hello", ...engine }).transcription).toEqual({
		...recorded,
		...engine,
		status: "completed",
		text: "Hello",
		raw_text: "Hello",
	});
	// A later failure without text leaves nothing of "Hello", while provider and model stay from
	// the first outcome.
	expect(
		store.finalizeTranscription(id, { status: "failed", errorMessage: "x", errorCode: "y" }),
	).toMatchObject({
		transcription: { text: "", raw_text: "", error_message: "x", error_code: "y", ...engine },
	});
	// Setting the status to completed is enough to clear the error of the failure before.
	store.updateTranscriptionStatus(id, "completed");
	expect(store.getTranscriptionById(id)).toMatchObject({ error_message: null, error_code: null });
	// An unknown id is no failure, it just has no recording to answer with.
	expect(store.finalizeTranscription(99, {})).toEqual({ success: true, transcription: null });
});

test("deleting leaves a trace of what the cloud has, and nothing of the rest", () => {
	const { store, query } = openTestStore();
	const [local, synced, other, third] = ["a", "b", "c", "d"].map((text) => store.saveTranscription(text).id);
	// From here on b and d count as known to the cloud, a and c as local only.
	query("UPDATE transcriptions SET cloud_id = 'c' WHERE text IN ('b', 'd')");
	// The synced recording is deleted twice: its row is still there the second time, but already
	// marked, so the answer is false, as for the unknown 99.
	const deleted = [local, synced, synced, 99].map((id) => store.deleteTranscription(id ?? 0).success);
	expect(deleted).toEqual([true, true, false, false]);
	// The row stays, marked as deleted and waiting for the next sync.
	expect(store.getTranscriptionById(synced ?? 0)).toMatchObject({
		deleted_at: expect.any(String),
		sync_status: "pending",
	});
	expect(store.markTranscriptionsInvalid([synced ?? 0, other ?? 0, 99])).toBe(1);
	// more ids than a statement takes values
	expect(store.deleteTranscriptions([...Array(40_000).keys()])).toBe(2);
	expect(store.getTranscriptions()).toEqual([]);
	// The variable third holds the fourth recording. Its id of 4 shows that ids count from 1, so
	// the range from 0 to 39999 did cover all the rows.
	expect([store.deleteTranscriptions([]), store.hasLocalData(), third]).toEqual([0, false, 4]);
	store.saveTranscription("e");
	// Only "e" is counted; what was deleted before doesn't add to the number.
	expect(store.clearTranscriptions()).toEqual({ success: true, cleared: 1 });
});

test("audio marks go by number or by the name of a file", () => {
	const { store } = openTestStore();
	const ids = ["a", "b"].map((text) => store.saveTranscription(text).id);
	// Both marks are set first, otherwise the zeros at the end would prove nothing.
	for (const id of ids) store.updateTranscriptionAudio(id, { hasAudio: 1 });
	// One id comes as a number and one as a string, and both have to find their row.
	store.clearAudioFlags([1, "2"]);
	expect(store.getTranscriptions().map((row) => row.has_audio)).toEqual([0, 0]);
});

test("one group at most is open", () => {
	const { store } = openTestStore();
	const first = store.createGroup("First").group;
	// Opening the second group closes the first, without a call to closeGroup.
	const second = store.createGroup().group;
	// The first group is closed by now, but still takes a recording that names it.
	const { id } = store.saveTranscription("words", null, { groupId: first.id });
	expect(store.getActiveGroup()).toMatchObject({ id: second.id, transcription_count: 0 });
	expect(store.getGroupById(first.id)).toMatchObject({
		status: "completed",
		closed_at: expect.any(String),
		transcription_count: 1,
		transcriptions: [{ id }],
	});
	expect(store.updateGroup(second.id, { title: "Second", auto_cleanup: 0 })).toMatchObject({
		group: { title: "Second", auto_cleanup: 0 },
	});
	// The status can't be set through an update, so no valid field is left. The cast is there to
	// get it past the types.
	expect(store.updateGroup(second.id, { status: "active" } as object)).toMatchObject({
		error: "No valid fields to update",
	});
	store.deleteGroup(first.id);
	expect(store.closeGroup(first.id)).toEqual({ success: false, error: "Group not found" });
	expect(store.assignTranscriptionToGroup(id)).toMatchObject({ transcription: { group_id: null } });
	expect(store.assignTranscriptionToGroup(99)).toMatchObject({ error: "Transcription not found" });
	// The recording has outlived its group and is listed among those without one.
	expect(store.getTranscriptionsWithoutGroup()).toHaveLength(1);
	// The unknown 99 is passed over instead of failing the call, and the answer counts only what
	// was assigned.
	expect(store.assignTranscriptionsToGroup([id, 99], second.id)).toBe(1);
	expect(store.getLatestTranscriptionForGroup(second.id)).toEqual({
		timestamp: store.getLastTranscriptionTimestamp(),
	});
});

test("each engine claims its own jobs, the oldest first", () => {
	const { store } = openTestStore();
	const [cloud, local] = [store.createTranscriptionJob(), store.createTranscriptionJob({ engine: "local" })];
	// Asked for as completed but stored as queued, which is why the second claim below can get it.
	store.createTranscriptionJob({ engine: "local", settings: { language: "de" }, status: "completed" });
	// The cloud job has the lower id, 1, and is passed over for its engine.
	expect(store.claimNextTranscriptionJob("local")).toMatchObject({
		id: local.id,
		status: "processing",
		progress_total: 1,
	});
	expect(store.claimNextTranscriptionJob("local")).toMatchObject({ settings_json: '{"language":"de"}' });
	expect(store.claimNextTranscriptionJob("local")).toBeNull();
	// This job has been claimed, and only a queued one can be cancelled.
	expect(store.cancelQueuedTranscriptionJob(local.id)).toMatchObject({
		error: "Job not found or not cancellable",
	});
	expect(store.cancelQueuedTranscriptionJob(cloud.id)).toMatchObject({
		job: { status: "failed", error_message: "Cancelled" },
	});
	// The newest comes first. Job 1 was cancelled, so it is stored as failed and no longer active.
	expect(store.listTranscriptionJobs({ activeOnly: true }).map(({ id }) => id)).toEqual([3, 2]);
});

// The number in each row is what the attempts stand at before the reset. At 3 the limit is reached
// and the job fails, at 2 it is queued once more and counts 3. The labelling pass fails at 0
// already.
test.each([
	["a labelling pass", "diarize", 0, { status: "failed", error_message: "Interrupted" }],
	["the fourth time", "retranscribe", 3, { status: "failed", error_message: "Interrupted repeatedly" }],
	["the third time", "initial", 2, { status: "queued", attempts: 3, started_at: null }],
] as const)("a job that the last run left unfinished: %s", (_case, kind, attempts, expected) => {
	const { store, query } = openTestStore();
	// Created as processing with a progress of 0, so the kind and the attempts alone decide what
	// becomes of it.
	const { id } = store.createTranscriptionJob({ kind, status: "processing" });
	query("UPDATE transcription_jobs SET attempts = ?", attempts);
	// The reset counts the jobs it has queued again, so a failed one gives 0.
	expect(store.resetStuckTranscriptionJobs()).toBe(expected.status === "queued" ? 1 : 0);
	expect(store.getTranscriptionJobById(id)).toMatchObject(expected);
});

test("old jobs go once they have ended", () => {
	const { store, query } = openTestStore();
	// The one called running is never claimed. It stays queued, and such a job isn't pruned
	// however old it is.
	const [ended, running, recent] = Array.from({ length: 3 }, () => store.createTranscriptionJob().id);
	// No finish time is given here, so the prune goes by the creation date, which is set back to
	// 2020 below.
	store.updateTranscriptionJob(ended ?? 0, { status: "completed" });
	// A finish time far ahead keeps this job, although its creation date is set back like the
	// others.
	store.updateTranscriptionJob(recent ?? 0, { status: "failed", finished_at: "2999-01-01 00:00:00" });
	query("UPDATE transcription_jobs SET created_at = ?", PAST);
	expect(store.pruneTranscriptionJobs(0.5)).toBe(1);
	expect(store.listTranscriptionJobs().map(({ id }) => id)).toEqual([recent, running]);
});

test("a recording takes its words, its speakers and its jobs to another note", () => {
	const { store } = openTestStore();
	const [source, target] = ["Source", "Target"].map((title) => store.saveNote(title, "").note.id) as [
		number,
		number,
	];
	// The recording's text is spread over two lines of the note, "good" and "morning". The line
	// "first" isn't part of it and has to stay.
	const { id } = store.saveTranscription("good morning", null, { noteId: source });
	const line = (text: string, speaker: string) => ({ text, source: "system" as const, speaker });
	store.appendDictationSegmentsToNote(source, [
		line("first", "speaker_0"),
		line("good", "speaker_0"),
		line("morning", "speaker_1"),
	]);
	// The target has a speaker_1 of its own, somebody other than the source's, so the moved one
	// needs a new id.
	store.appendDictationSegmentsToNote(target, [line("there", "speaker_1")]);
	store.setSpeakerMapping(source, "speaker_0", "Ada");
	store.setSpeakerMapping(source, "speaker_1", "Bob");
	const job = store.createTranscriptionJob({ transcriptionId: id, noteId: source });
	const spoken = store.saveTranscription("", null, { noteId: source, status: "processing" });
	// The first is refused for its queued job; the second has no job and is refused for its status
	// alone.
	for (const busy of [id, spoken.id])
		expect(store.moveTranscriptionToNote(busy, target)).toMatchObject({ reason: "job_active" });
	store.cancelQueuedTranscriptionJob(job.id);

	// Two lines move, but only speaker_1 is taken in the target, so a single id changes.
	expect(store.moveTranscriptionToNote(id, target)).toMatchObject({
		success: true,
		movedSegmentCount: 2,
		remappedSpeakers: 1,
	});
	const lines = (noteId: number) =>
		JSON.parse(store.getNote(noteId)?.transcript ?? "[]").map(
			(each: { text: string; speaker: string }) => `${each.speaker}: ${each.text}`,
		);
	const names = (noteId: number) =>
		store.getSpeakerMappings(noteId).map((name) => `${name.speaker_id}: ${name.display_name}`);
	// One speaker still has the line "first" here and keeps the name; the other has no line left,
	// so that name is gone.
	expect([lines(source), names(source)]).toEqual([["speaker_0: first"], ["speaker_0: Ada"]]);
	// None of the lines has a time, so the moved ones come after what was there.
	expect(lines(target)).toEqual(["speaker_1: there", "speaker_0: good", "speaker_2: morning"]);
	expect(names(target)).toEqual(["speaker_0: Ada", "speaker_2: Bob"]);
	// The job was cancelled before the move and goes along nevertheless.
	expect(store.getTranscriptionJobById(job.id)).toMatchObject({ note_id: target });
	expect(store.moveTranscriptionToNote(id, target)).toMatchObject({ reason: "already_in_note" });
});

test("a recording that is moved away and back stands where it was", () => {
	const { store } = openTestStore();
	const [note = 0, other = 0] = ["Note", "Other"].map((title) => store.saveNote(title, "").note.id);
	const rows = ["one", "two", "three"].map((text, index) => {
		const { id } = store.saveTranscription(text, null, { noteId: note });
		// The times 1, 2 and 3 are what lets the middle line find its place again.
		store.appendDictationSegmentsToNote(note, [
			{ text, source: "mic", timestamp: index + 1, transcriptionId: id },
		]);
		return id;
	});
	// On the way back the note holds the times 1 and 3, and the line with 2 goes in before the
	// first later one.
	for (const target of [other, note]) store.moveTranscriptionToNote(rows[1] ?? 0, target);
	const lines: { text: string }[] = JSON.parse(store.getNote(note)?.transcript ?? "[]");
	expect(lines.map(({ text }) => text)).toEqual(["one", "two", "three"]);
});

// In the second row the text has been edited: "Hello there" no longer stands in it word for word,
// so the content stays whole. The target gets the recording's words in both rows.
test.each([
	["Mine.\n\nHello there", "Mine."],
	["Hello, everybody there", "Hello, everybody there"],
])("a file's recording takes its words along, but for those that were edited: %s", (content, left) => {
	const { store } = openTestStore();
	// An upload without a transcript, so the words are looked for in its content.
	const source = store.saveNote("Talk", content, "upload").note.id;
	const target = store.saveNote("Target", "").note.id;
	const { id } = store.saveTranscription("Hello there", null, { noteId: source });
	expect(store.moveTranscriptionToNote(id, target)).toMatchObject({
		success: true,
		sourceNote: { content: left },
		targetNote: { transcript: expect.stringContaining("Hello there") },
	});
});

test("a recording's summaries move along, and neither note needs another one", () => {
	const { store } = openTestStore();
	const [source = 0, target = 0] = ["Source", "Target"].map((title) => store.saveNote(title, "").note.id);
	store.updateNote(source, { content: "Mine" });
	const { id } = store.saveTranscription("hello", null, { noteId: source });
	store.appendDictationToNote(source, "hello");
	// Made from the note's own text and the recording's words. The chip that is put into the
	// content below is no part of it.
	const hash = makeNoteSourceHash("Mine", "hello");
	const made = store.createBrew(source, null, "Summary", "They said hello", hash, id);
	// The first summary in a fresh store has the id 1. The check of success is needed for the
	// types, as a failed result has no brew.
	const chip = `[brew:1|Summary|${made.success && made.brew.created_at}]`;
	store.updateNote(source, {
		content: `Mine\n\n${chip}\n`,
		enhanced_content: "They said hello",
		enhanced_at_content_hash: hash,
	});
	store.moveTranscriptionToNote(id, target);
	const [left, there] = [store.getNote(source), store.getNote(target)] as [NoteItem, NoteItem];
	expect(left).toMatchObject({ content: "Mine", enhanced_content: null });
	expect(there).toMatchObject({ content: `${chip}\n`, enhanced_content: "They said hello" });
	// Each stored hash fits what its note says now, so neither looks changed since its summary.
	// The target was empty before the move, which counts as summarised, too.
	expect([left, there].map((note) => note.enhanced_at_content_hash)).toEqual([left, there].map(hashOfNote));
	expect([source, target].map((noteId) => store.getBrewsForNote(noteId).length)).toEqual([0, 1]);
});

test("a recording whose words were edited stays; one without words moves alone", () => {
	const { store } = openTestStore();
	const [source, target] = ["Source", "Target"].map((title) => store.saveNote(title, "").note.id) as [
		number,
		number,
	];
	store.appendDictationToNote(source, "edited");
	// The note says "edited" and the recording "original", so there are no lines to take out and
	// the move is refused.
	const edited = store.saveTranscription("original", null, { noteId: source }).id;
	const failed = store.saveTranscription("", null, { noteId: source, status: "failed" }).id;
	expect(store.moveTranscriptionToNote(edited, target)).toMatchObject({ reason: "no_matching_segments" });
	expect(store.moveTranscriptionToNote(failed, target)).toMatchObject({
		success: true,
		movedSegmentCount: 0,
	});
	// The refused move has changed nothing, and the one without words hasn't given the target an
	// empty transcript.
	expect([store.getNote(source)?.transcript, store.getNote(target)?.transcript]).toEqual(["edited", null]);
	// This recording was never in a note, so there is no source to answer with, but its words
	// still reach the target.
	expect(store.moveTranscriptionToNote(store.saveTranscription("free").id, target)).toMatchObject({
		sourceNote: null,
	});
	// Plain text has no speaker of its own; as a line it gets the microphone as its source and
	// "you" as its speaker.
	expect(store.getNote(target)?.transcript).toContain('"text":"free","source":"mic","speaker":"you"');
});

// Old words that aren't found still give a success, with the reason for leaving the note alone.
// New words that are only a blank are an error.
test.each([
	["its words", "old", "new", { success: true, note: { transcript: "new" } }],
	[
		"words that aren't there",
		"other",
		"new",
		{ success: true, skippedNoteTranscript: true, reason: "no_matching_segments" },
	],
	["no new words", "old", " ", { success: false, error: "Empty transcription" }],
])("transcribed again with %s", (_case, oldText, newText, expected) => {
	const { store } = openTestStore();
	const { id } = store.saveNote("Note", "").note;
	store.appendDictationToNote(id, "old");
	// Without a recording's id, the old text alone decides which words are replaced.
	expect(store.replaceRecordingTranscriptInNote(id, oldText, newText)).toMatchObject(expected);
	// The note is looked up before the words are, so each row gets the same error for an unknown
	// one.
	expect(store.replaceRecordingTranscriptInNote(99, oldText, newText)).toMatchObject({
		error: "Note not found",
	});
});

test("of equal words each recording has its own, in their order", () => {
	const { store } = openTestStore();
	const [source = 0, target = 0] = ["Source", "Target"].map((title) => store.saveNote(title, "").note.id);
	// The recordings are saved in the order of their words in the note, and that order settles
	// which "Yes." belongs to which.
	const [first = 0, , third = 0] = ["Yes.", "Where?", "Yes."].map((text) => {
		store.appendDictationToNote(source, text);
		return store.saveTranscription(text, null, { noteId: source }).id;
	});
	const replace = (id: number, text: string) => {
		// The row has its new text before the note is changed, so the old words have to be handed
		// over separately.
		store.updateTranscriptionText(id, text, text);
		store.replaceRecordingTranscriptInNote(source, "Yes.", text, id);
		return store.getNote(source)?.transcript;
	};
	// The third recording owns the last "Yes."; the first one, equal in its words, stays
	// untouched.
	expect(replace(third, "Yes, there.")).toBe("Yes.\n\nWhere?\n\nYes, there.");
	// Note and recording are both set back to the equal words, so the next case starts from the
	// same state.
	store.updateNote(source, { transcript: "Yes.\n\nWhere?\n\nYes." });
	store.updateTranscriptionText(third, "Yes.", "Yes.");
	expect(replace(first, "Yes, I do.")).toBe("Yes, I do.\n\nWhere?\n\nYes.");
	store.updateNote(source, { transcript: "Yes.\n\nWhere?\n\nYes." });
	store.updateTranscriptionText(first, "Yes.", "Yes.");
	// A move follows the same rule as a replacement: the last "Yes." leaves and the first stays.
	store.moveTranscriptionToNote(third, target);
	expect(store.getNote(source)?.transcript).toBe("Yes.\n\nWhere?");
});
