/*
 * Runs one set of lines and one note through the four export formats. The lines are chosen for
 * what happens before any format is applied: pieces are joined, blank ones dropped and labels
 * looked up. Later tests build their own lines for subtitle times, several recordings and scripts
 * without blanks.
 */
import { expect, test } from "vitest";
import type { StoredSegment } from "#types/transcript.ts";
import { formatJson, formatMd, formatSrt, formatTxt } from "./transcriptFormatter.ts";

const began = Date.UTC(2025, 2, 14, 9, 5);
const at = (
	seconds: number,
	text: string,
	speaker?: string,
	more?: Partial<StoredSegment>,
): StoredSegment => ({
	text,
	source: speaker === "you" ? "mic" : "system",
	timestamp: began + seconds * 1000,
	speaker,
	...more,
});
/**
 * The pauses of 1.5 and 1.9 seconds are each under the limit of 2, though the three pieces span
 * 3.4: a pause counts from the piece before. "Guess" is a placeholder, so the name "Ada" from the
 * labels wins. The two "Noise" lines have no speaker and must stay apart.
 */
const segments = [
	at(0, " Hello ", "you"),
	at(1.5, "there", "you"),
	at(3.4, "everybody.", "you"),
	at(62.5, "Hi.", "speaker_2"),
	at(62.6, "", "speaker_2"),
	at(70, "Who?", "speaker_0", { speakerName: "Guess", speakerIsPlaceholder: true }),
	at(70.1, "Me.", "speaker_1", { speakerName: "Grace" }),
	at(71, "Noise"),
	at(71, "Noise", null as never), // as others may have stored it
];
const labels = { names: new Map([["speaker_0", "Ada"]]), numbered: (number: number) => `Speaker ${number}` };
const note = {
	title: "Plan",
	created_at: "2025-03-14 09:05:00",
	participants: JSON.stringify([
		{ email: "ada@example.com", displayName: "Ada" },
		{ email: "b@example.com" },
	]),
};
/**
 * The expected date is made in the local zone and language, as the export does it, so the tests
 * don't depend on where they run.
 */
const local = new Date(began);
const date = `${local.toLocaleDateString(undefined, { dateStyle: "long" })} ${local.toLocaleTimeString(undefined, { hour: "2-digit", minute: "2-digit" })}`;

// A joined line carries the time of its last piece, hence 3 seconds and not 0.
test("plain text", () => {
	expect(formatTxt(note, segments.slice(0, 4), labels)).toBe(`Plan
${date}
Participants: Ada, b@example.com

──────────────────────────────────

[00:00:03]
Hello there everybody.

[00:01:02] Speaker 3:
Hi.
`);
});

// Times count from the first line that is passed in: 62.5 - 3.4 gives 59.1, shown as 59.
// Participants that aren't JSON leave out their whole line.
test("Markdown", () => {
	expect(formatMd({ ...note, participants: "Ada" }, segments.slice(2, 4), labels)).toBe(`# Plan

**Date:** ${date}

---

\`00:00:00\`
everybody.

**Speaker 3** \`00:00:59\`
Hi.
`);
});

// The line break has to become a blank, or "# Now" would start a heading. A backslash in a name is
// escaped as well, so that it can't undo the escape of the "<" behind it.
test("titles and names are no Markdown", () => {
	const picture = "![n](http://a.test)\n# Now";
	const participants = JSON.stringify([{ displayName: picture }]);
	const invited = { ...note, title: picture, participants };
	const text = formatMd(invited, [at(0, "Hi", "s", { speakerName: "\\<img src=x>" })], labels);
	const written = "!\\[n](http://a.test) # Now";
	expect(text.split("\n")).toEqual([
		`# ${written}`,
		"",
		expect.any(String),
		`**Participants:** ${written}`,
		"",
		"---",
		"",
		"**\\\\\\<img src=x>** `00:00:00`",
		"Hi",
		"",
	]);
});

// A subtitle lasts until the next one starts, and the last one for 3 seconds.
test("subtitles", () => {
	expect(formatSrt([at(0, "One", "you"), at(62.5, "Two", "speaker_0")], labels)).toBe(
		"1\n00:00:00,000 --> 00:01:02,500\nOne\n\n2\n00:01:02,500 --> 00:01:05,500\nAda: Two\n",
	);
	expect(formatSrt([], labels)).toBe("");
	// Without a time the line takes over the 60 seconds of the one before. The next start is then
	// no later than its own, so both subtitles fall back to 3 seconds.
	const dictated = { ...at(0, "Later", "you"), timestamp: undefined };
	const times = formatSrt([at(5, "One", "speaker_1"), at(65, "Two", "speaker_0"), dictated], labels).match(
		/^.* --> .*$/gm,
	);
	expect(times).toEqual([
		"00:00:00,000 --> 00:01:00,000",
		"00:01:00,000 --> 00:01:03,000",
		"00:01:00,000 --> 00:01:03,000",
	]);
});

test("words of another recording, and later ones, don't continue a line", () => {
	const recordings = [0, 600].map((seconds, id) => {
		const timestamp = new Date(began + (seconds + 5) * 1000).toISOString();
		return { id, timestamp, audio_duration_ms: 5000 };
	});
	const said = [at(0, "One", "you"), at(1, "two.", "you"), at(601, "Three.", "you")];
	const lines = said.map((line, index) => ({ ...line, transcriptionId: index === 2 ? 1 : 0 }));
	// A missing time makes the pause NaN, which fails both comparisons, so these two don't even
	// join each other.
	const dictated = ["Four.", "Five."].map((text) => ({ ...at(0, text, "you"), timestamp: undefined }));
	const { segments } = JSON.parse(formatJson(note, [...lines, ...dictated], { ...labels, recordings }));
	expect(segments.map(({ text }: { text: string }) => text)).toEqual([
		"One two.",
		"Three.",
		"Four.",
		"Five.",
	]);
});

// One second apart and of one speaker, the two pieces become one subtitle.
test("lines of a script without blanks are joined without them", () => {
	const said = [at(0, "今日の会議は", "speaker_0"), at(1, "三時からです。", "speaker_0")];
	expect(formatSrt(said, labels)).toContain("\nAda: 今日の会議は三時からです。\n");
});

// `toMatchObject` still compares the length of arrays, so the empty objects stand for lines that
// must exist.
test("JSON names each speaker once and none for the owner", () => {
	expect(JSON.parse(formatJson(note, segments, labels))).toMatchObject({
		metadata: { title: "Plan", date, duration_seconds: 71, speaker_count: 3, segment_count: 6 },
		speakers: ["Speaker 3", "Ada", "Grace"],
		segments: [{ speaker: null, timestamp: 3.4 }, {}, {}, {}, { text: "Noise" }, { text: "Noise" }],
	});
	expect(JSON.parse(formatJson(note, [], labels))).toMatchObject({
		metadata: { duration_seconds: 0 },
		speakers: [],
	});
});
