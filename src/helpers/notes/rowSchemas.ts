import { z } from "zod";
import type { Flag, NoteUpdates } from "#types/store.ts";

/**
 * What other programs may write, one schema for each kind of row. Fields that aren't named are dropped: whether a row is
 * deleted, and how it stands with the cloud, is for the store to say. Loading zod takes a while: whoever needs this loads it
 * when it is needed, not at start.
 */
const record = <Fields extends z.core.$ZodLooseShape>(fields: Fields) =>
	z.object(fields, "must be an object");
const text = z.string("must be text");
const number = z.number("must be a number");
const whole = z.int("must be a whole number");
const flag = z
	.literal([0, 1, true, false], "must be true or false")
	.transform((isOn): Flag => (isOn ? 1 : 0));
const noteType = z.enum(["personal", "meeting", "upload"], 'must be "personal", "meeting" or "upload"');

/** The usual value takes the place of what is absent or null. */
export const newNote = record({
	title: text.nullish(),
	content: text.nullish(),
	note_type: noteType.nullish(),
	source_file: text.nullish(),
	audio_duration_seconds: number.nullish(),
	folder_id: whole.nullish(),
});

export const noteUpdates = record({
	title: text,
	content: text,
	enhanced_content: text.nullable(),
	enhancement_prompt: text.nullable(),
	enhanced_at_content_hash: text.nullable(),
	attached_action_id: whole.nullable(),
	auto_generate_brews: flag,
	brew_context_mode: flag.nullable(),
	last_brewed_transcription_at: text.nullable(),
	folder_id: whole.nullable(),
	transcript: text.nullable(),
	calendar_event_id: text.nullable(),
	participants: text.nullable(),
	diarization_enabled: flag.nullable(),
	expected_speaker_count: whole.nullable(),
} satisfies Record<keyof NoteUpdates, z.ZodType>).partial();

export const newFolder = record({ name: text.nullish() });

/** Of any list. Below 0 there is no limit. */
export const listing = record({ limit: whole });

/** The first thing that is wrong: "title must be text". */
export function problemOf({ issues: [issue] }: z.ZodError): string {
	return `${issue?.path.join(".") || "input"} ${issue?.message}`;
}
