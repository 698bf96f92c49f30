import { joinTexts } from "./joinTexts.ts";

/** What became of one piece of a recording. An "empty" one holds no speech; the speech of a "failed" one is lost. */
export type ChunkOutcome = { status: "ok"; text: string } | { status: "empty" } | { status: "failed" };

export interface AssembledTranscript {
	text: string;
	totalChunks: number;
	okChunks: number;
	emptyChunks: number;
	failedChunks: number;
	gaps: number;
	/** Nothing that was said is missing. */
	complete: boolean;
}

/** Puts the pieces together in the order they play. Neighbours that are lost leave one marker, silence leaves none. */
export function assembleChunkedTranscript(
	outcomes: readonly (ChunkOutcome | undefined)[],
	gapMarker = "",
): AssembledTranscript {
	const count = { ok: 0, empty: 0, failed: 0 };
	const parts: string[] = [];
	let gaps = 0;
	let isInGap = false;
	for (const outcome of outcomes) {
		const status = outcome?.status ?? "failed";
		count[status]++;
		if (outcome?.status === "ok") parts.push(outcome.text);
		if (status === "failed" && !isInGap) {
			gaps++;
			parts.push(gapMarker);
		}
		if (status !== "empty") isInGap = status === "failed";
	}
	return {
		text: joinTexts(parts).replace(/\s+/g, " "),
		totalChunks: outcomes.length,
		okChunks: count.ok,
		emptyChunks: count.empty,
		failedChunks: count.failed,
		gaps,
		complete: count.failed === 0,
	};
}
