import type { CallSource } from "#types/chat.ts";
import type { LiveCallMeta, LiveCallSegment } from "#types/liveCall.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { formatClock } from "#utils/lib/formatClock.ts";
import { recordOf, textOf } from "./loose.ts";

/** `[[t:12:04]]` cites a moment of a live call. */
const TIME_MARKER = /\[\[\s*t\s*:([^\]]+)\]\]/gi;
const TIME_MARKER_WITH_BLANKS = new RegExp(`(?<!\\s)\\s*${TIME_MARKER.source}`, "gi");
/** A line that stands further from a cited moment isn't its source. */
const NEAR_SECONDS = 15;
const MAX_SOURCE_CHARS = 240;

/** Seconds since the call began: from a number, "75", "1:15" or "1:02:05"; null for anything else. */
export function parseCallTime(value: unknown): number | null {
	if (typeof value === "number") return Number.isFinite(value) && value >= 0 ? value : null;
	if (typeof value !== "string") return null;
	const text = value.trim();
	if (/^\d+(\.\d+)?$/.test(text)) return Number(text);
	const [, hours, minutes, seconds] = /^(?:(\d+):(?=\d\d:))?(\d{1,3}):([0-5]\d)$/.exec(text) ?? [];
	if (seconds === undefined || (hours !== undefined && Number(minutes) > 59)) return null;
	return Number(hours ?? 0) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** An answer can't cite what hasn't been transcribed yet. */
export const clampCallTimeMarkers = (text: string, throughSeconds: number): string =>
	text.replace(TIME_MARKER, (_marker, value: string) => {
		const seconds = parseCallTime(value);
		return seconds === null || seconds > throughSeconds + 1 ? "" : `[[t:${formatClock(seconds)}]]`;
	});

export const collectCallTimes = (text: string): number[] => [
	...new Set(
		Array.from(text.matchAll(TIME_MARKER), ([, value]) => parseCallTime(value)).flatMap((seconds) =>
			seconds === null ? [] : Math.floor(seconds),
		),
	),
];

/** Markers become links to `calltime://62`. `offset` counts the notes that the same answer cites: their numbers come first. */
export const linkCallTimeMarkers = (text: string, times: readonly number[], offset = 0): string =>
	text.replace(TIME_MARKER_WITH_BLANKS, (_marker, value: string) => {
		const seconds = Math.floor(parseCallTime(value) ?? -1);
		const number = times.indexOf(seconds) + 1;
		return number > 0 ? `[${offset + number}](calltime://${seconds})` : "";
	});

type Line = Pick<LiveCallSegment, "timestamp" | "source" | "text">;

/** Where the transcript speaks of a moment, as the line's index; null when no line is near. */
export function findNearestSegment(
	segments: readonly Pick<Line, "timestamp">[],
	startedAt: number | undefined,
	seconds: number,
): number | null {
	let nearest: number | null = null;
	let shortest = NEAR_SECONDS;
	for (const [index, { timestamp }] of segments.entries()) {
		const distance = Math.abs((timestamp - (startedAt ?? 0)) / 1000 - seconds);
		if (nearest === null ? distance > shortest : distance >= shortest) continue;
		[nearest, shortest] = [index, distance];
	}
	return nearest;
}

export const callStart = (meta: LiveCallMeta): number | undefined =>
	meta.sessionId === null ? undefined : meta.startedAt;

/** What the cited moments rest on, stored with the answer. */
export const buildCallSources = (
	times: readonly number[],
	meta: LiveCallMeta,
	segments: readonly Line[],
): CallSource[] =>
	times.map((seconds) => {
		const line = segments[findNearestSegment(segments, callStart(meta), seconds) ?? -1];
		if (!line) return { seconds, speaker: null, text: "" };
		const text = line.text.trim();
		const shown = text.length > MAX_SOURCE_CHARS ? `${cutText(text, MAX_SOURCE_CHARS)}…` : text;
		return { seconds, speaker: line.source === "mic" ? "you" : "them", text: shown };
	});

export const sanitizeCallSources = (value: unknown): CallSource[] =>
	(Array.isArray(value) ? value : []).flatMap((entry): CallSource[] => {
		const { seconds, speaker, text } = recordOf(entry);
		const moment = Math.floor(Number(seconds ?? Number.NaN));
		if (!Number.isFinite(moment) || moment < 0) return [];
		const by = speaker === "you" || speaker === "them" ? speaker : null;
		return [{ seconds: moment, speaker: by, text: cutText(textOf(text), MAX_SOURCE_CHARS + 1) }];
	});

/** A line of the transcript as language models read it. */
export const formatLiveTranscriptLine = (
	{ timestamp, source, text }: Line,
	startedAt: number | undefined,
): string =>
	`[${formatClock((timestamp - (startedAt ?? 0)) / 1000)}] ${source === "mic" ? "You" : "Them"}: ${text}`;
